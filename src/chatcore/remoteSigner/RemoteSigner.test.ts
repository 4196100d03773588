import { generateSecretKey } from 'nostr-tools/pure';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../../dev/startPeers.ts';
import { readsIn, say, startGroup } from '../../../tests/clients/groups.ts';
import { newDevice } from '../../../tests/clients/newDevice.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { SignerElsewhere } from '../../../tests/support/SignerElsewhere.ts';
import { Client } from '../../app/Client.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { withResolvers } from '../../platform/threads/withResolvers.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';
import { RemoteSigner } from './RemoteSigner.ts';

const ann = await newSigner();
let peers: Peers;
let elsewhere: SignerElsewhere;
let client: Client;
let needs: CoreNeeds;

beforeEach(async () => {
  peers = await startPeers();
  elsewhere = await SignerElsewhere.start(peers.relayUrl, ann);
  client = new Client(newDevice(), localOperator(peers));
  needs = client.needs;
});
afterEach(async () => {
  vi.useRealTimers();
  await peers.close();
});

function logIn(publicKey?: string): Promise<RemoteSigner> {
  const access = { uri: elsewhere.uri, clientPrivateKey: generate64RandomHexChars() };
  return RemoteSigner.loginWithNip46URI(access, needs, publicKey);
}

/** Lets people take their time, and tests none. */
function holdClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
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

test('it stays connected while the user moves from circle to circle', async () => {
  const { login } = client;
  expect(await login.loginWithNostrConnect(elsewhere.uri)).toBe(true);
  for (const relayUrl of [peers.relayUrl, `${peers.relayUrl}/?other`]) {
    await login.joinCircle(relayUrl);
    const profile = await login.state.value.core?.account.profile.updateProfile({ name: 'Ann' });
    expect(profile).toMatchObject({ name: 'Ann' });
  }
  expect(elsewhere.heard.filter((method) => method === 'connect')).toHaveLength(1);
  await login.logoutAccount();
});

test('nobody is asked about each event that they write', async () => {
  const operator = localOperator(peers);
  const [owner, friend] = [await Person.signUp(operator), await Person.signUp(operator)];
  expect(await owner.client.login.loginWithNostrConnect(elsewhere.uri)).toBe(true);
  for (const person of [owner, friend]) await person.enterCircle(peers.relayUrl);
  const group = await startGroup(owner, [friend]);
  await say(owner, group, 'Hello');
  await readsIn(friend, group, ['Hello']);
  const { core } = owner;
  const [message] = await core.messages.loadMessagesFromDB({ groupId: group.privateGroupId });
  const { messageId = '' } = message ?? {};
  await core.groups.chat.deleteMLSGroupMessages([messageId], group, true);
  await core.account.profile.updateProfile({ name: 'Ann' });
  expect(elsewhere.heard).toContain('sign_event');
  expect(elsewhere.confirmed).toEqual([]);
  for (const person of [owner, friend]) await person.leaveCircle();
});

test.for([
  ['the secret', { result: 'once' }, 0],
  ['a refusal', { error: 'already known' }, 0],
  ['nothing', 'nothing', 10_000],
] as const)('a greeting may be answered by %s', async ([, answer, wait]) => {
  elsewhere.answers = { connect: answer };
  holdClock();
  const login = logIn();
  await vi.waitFor(() => expect(elsewhere.heard).toContain('connect'), 10_000);
  await vi.advanceTimersByTimeAsync(wait);
  const signer = await login;
  expect(signer.publicKey).toBe(ann.publicKey);
  await signer.close();
});

test('a login waits for somebody who approves it a minute later', async () => {
  let approve = (_answer: { result: string }) => {};
  elsewhere.answers = {
    connect: new Promise((resolve) => {
      approve = resolve;
    }),
  };
  holdClock();
  const login = logIn();
  await vi.waitFor(() => expect(elsewhere.heard).toContain('connect'), 10_000);
  await vi.advanceTimersByTimeAsync(60_000);
  approve({ result: 'ack' });
  const signer = await login;
  expect(signer.publicKey).toBe(ann.publicKey);
  await signer.close();
});

test('a known account is there at once, and what it signs waits for the connection', async () => {
  const { promise: network, resolve: connect } = withResolvers();
  const { openSocket } = needs;
  needs = { ...needs, openSocket: (url) => network.then(() => openSocket(url)) };
  const signer = await logIn(ann.publicKey);
  const event = Event.from({ kind: 1 }, signer);
  expect(signer.status.value).toBe('connecting');
  connect();
  expect(await event).toMatchObject({ pubkey: ann.publicKey });
  expect(signer.status.value).toBe('connected');
  await signer.close();
});

test('whoever comes back to the app signs at once, also when the connection has died meanwhile', async () => {
  const sockets: WebSocket[] = [];
  const { openSocket } = needs;
  needs = {
    ...needs,
    openSocket: async (url) => {
      const socket = await openSocket(url);
      sockets.push(socket);
      return socket;
    },
  };
  const signer = await logIn();
  for (const socket of sockets) socket.send = () => {};
  const event = Event.from({ kind: 1 }, signer);
  await signer.checkAndReconnectIfNeeded();
  expect(await event).toMatchObject({ pubkey: ann.publicKey });
  await signer.close();
});

test.for([
  ['nothing', 'nothing'],
  ['that a page is to be opened', { result: 'auth_url', error: 'https://example.org' }],
] as const)('somebody who never approves, while the signer says %s', async ([, answer]) => {
  const signer = await logIn();
  elsewhere.answers = { sign_event: answer };
  holdClock();
  const event = expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('does not answer');
  await vi.waitFor(() => expect(elsewhere.heard).toContain('sign_event'), 10_000);
  await vi.advanceTimersByTimeAsync(5000);
  expect(signer.status.value).toBe('waitingForSigning');
  await vi.advanceTimersByTimeAsync(120_000);
  await event;
  await signer.close();
});

test('what somebody else has signed does not count', async () => {
  const signer = await logIn();
  const event = Event.toJson(await Event.from({ kind: 1 }, await newSigner()));
  elsewhere.answers = { sign_event: { result: JSON.stringify(event) } };
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('somebody else');
  await signer.close();
});

test.for(['', 'text'])('whoever gets back "%s" has no encrypted text', async (result) => {
  const signer = await logIn();
  elsewhere.answers = { nip44_encrypt: { result }, nip04_decrypt: { result } };
  for (const convert of ['encryptNip44', 'decryptNip04'] as const) {
    const mayPass = expect.objectContaining({ name: 'Error' });
    await expect(signer[convert]('text', ann.publicKey)).rejects.toThrow(mayPass);
  }
  await signer.close();
});

test('a refusal is final only from a signer that knows us', async () => {
  elsewhere.answers = { connect: { error: 'unknown' }, nip44_decrypt: { error: 'unknown' } };
  const signer = await logIn(ann.publicKey);
  const read = () => signer.decryptNip44('payload', ann.publicKey).catch(({ name }) => name);
  expect(await read()).toBe('RefusedBySignerError');
  await signer.encryptNip44('text', ann.publicKey);
  expect(await read()).toBe('Unreadable');
  await signer.close();
});

test('nobody else can answer, and nothing is signed after logout', async () => {
  const signer = await logIn();
  const { voice } = elsewhere;
  elsewhere.voice = generateSecretKey();
  const event = Event.from({ kind: 1 }, signer);
  const refusal = expect(event).rejects.toThrow('logged out');
  await vi.waitFor(() => expect(elsewhere.heard).toContain('sign_event'), 10_000);
  elsewhere.voice = voice;
  await signer.encryptNip44('text', ann.publicKey);
  await signer.close();
  await refusal;
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('logged out');
});
