import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../../dev/startPeers.ts';
import { newDevice } from '../../../tests/clients/newDevice.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { SignerElsewhere } from '../../../tests/support/SignerElsewhere.ts';
import { Client } from '../../app/Client.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { RemoteSigner } from './RemoteSigner.ts';

const ann = await newSigner();
let peers: Peers;
let elsewhere: SignerElsewhere;

beforeEach(async () => {
  peers = await startPeers();
  elsewhere = await SignerElsewhere.start(peers.relayUrl, ann);
});
afterEach(async () => {
  vi.useRealTimers();
  await peers.close();
});

function logIn(uri = elsewhere.uri, publicKey?: string): Promise<RemoteSigner> {
  const { needs } = new Client(newDevice(), localOperator(peers));
  return RemoteSigner.loginWithNip46URI(
    { uri, clientPrivateKey: generate64RandomHexChars() },
    needs,
    publicKey,
  );
}

test('whoever keeps their key elsewhere signs and reads like everybody else', async () => {
  const signer = await logIn();
  expect(signer.publicKey).toBe(ann.publicKey);
  const event = await Event.from({ kind: 1, content: 'Hi' }, signer);
  expect(event).toMatchObject({ pubkey: ann.publicKey, content: 'Hi' });
  for (const cipher of ['Nip04', 'Nip44'] as const) {
    const payload = await signer[`encrypt${cipher}`]('text', ann.publicKey);
    expect(await signer[`decrypt${cipher}`](payload, ann.publicKey)).toBe('text');
  }
  await signer.close();
});

test.for([
  ['the secret', { connect: [{ result: 'once' }] }, 0],
  ['a refusal', { connect: [{ error: 'already known' }] }, 0],
  ['nothing', { connect: ['nothing'] }, 10_000],
] as const)('a greeting may be answered by %s', async ([, answers, wait]) => {
  Object.assign(elsewhere.answers, structuredClone(answers));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const login = logIn();
  await vi.waitFor(() => expect(elsewhere.heard).toContain('connect'));
  await vi.advanceTimersByTimeAsync(wait);
  expect((await login).publicKey).toBe(ann.publicKey);
  await (await login).close();
});
