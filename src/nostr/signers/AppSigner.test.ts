import { beforeEach, expect, test } from 'vitest';
import { signerApps } from '../../../dev/localOperator.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { SignerPhone } from '../../../tests/support/SignerPhone.ts';
import type { Preferences } from '../../platform/Preferences.ts';
import { Nip17 } from '../codecs/chats/Nip17.ts';
import { Event } from '../Event.ts';
import { tasks } from '../worker/tasks.ts';
import { AppSigner } from './AppSigner.ts';
import { ExternalSignerTool } from './ExternalSignerTool.ts';

const [ann, bob] = [await newSigner(), await newSigner()];
const unreadable = expect.objectContaining({ name: 'Unreadable' });
let phone: SignerPhone;
let stored: Map<string, string>;
let tool: ExternalSignerTool;
let signer: AppSigner;

beforeEach(() => {
  phone = new SignerPhone(ann);
  stored = new Map();
  tool = new ExternalSignerTool(phone, preferences(), signerApps);
  signer = new AppSigner(ann.publicKey, tool, tasks);
});

function preferences(): Preferences {
  return {
    get: (name) => stored.get(name),
    set: async (name, value) => void stored.set(name, value),
    remove: async (name) => void stored.delete(name),
  };
}

test('whoever keeps their key in an app chats like everybody else', async () => {
  const message = { receiver: bob.publicKey, content: 'Hi' };
  const sent = await Nip17.encodeInnerEvent(message, signer);
  const wrap = await Nip17.encode(sent, message, signer, tasks);
  expect(await bob.openGiftWrap(wrap)).toMatchObject({ pubkey: ann.publicKey, content: 'Hi' });

  const received = await Nip17.encodeInnerEvent({ receiver: ann.publicKey, content: 'Ho' }, bob);
  const answer = await Nip17.encode(received, { receiver: ann.publicKey }, bob, tasks);
  expect(await signer.openGiftWrap(answer)).toMatchObject({ pubkey: bob.publicKey, content: 'Ho' });

  const list = await signer.encryptNip04('[]', ann.publicKey);
  expect(await signer.decryptNip04(list, ann.publicKey)).toBe('[]');
  expect(phone.requests).toEqual([]);
});

test('the app opens when it does not answer by itself', async () => {
  phone.isAllowed = false;
  const event = Event.unsigned({ kind: 1 }, ann.publicKey);
  expect(await tasks.isValid(await signer.signEvent(event))).toBe(true);
  expect(phone.queries).toMatchObject([
    { contentProviderUri: 'content://com.greenart7c3.nostrsigner.SIGN_EVENT' },
  ]);
  expect(phone.requests).toMatchObject([{ id: event.id, current_user: ann.publicKey }]);

  phone.decision = 'leave';
  await expect(signer.signEvent(event)).rejects.toThrow('does not answer');
  const payload = await bob.encryptNip44('Hi', ann.publicKey);
  for (const text of [payload, payload]) {
    const answer = signer.decryptNip44(text, bob.publicKey);
    await expect(answer).rejects.toThrow('does not answer');
  }
  const ids = phone.requests.map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length - 1);
});

test('a definite no is not asked about again', async () => {
  phone.isAllowed = false;
  phone.decision = { rejected: 'true', rejected_kind: '' };
  const sign = (kind: number) => Event.from({ kind }, signer);
  await expect(sign(1)).rejects.toThrow(unreadable);
  await expect(sign(1)).rejects.toThrow(unreadable);
  expect(phone.requests).toHaveLength(1);

  phone.decision = { rejected: 'true', rejected_kind: '3' };
  await expect(sign(7)).rejects.toThrow(unreadable);
  phone.decision = 'yes';
  await sign(7);
  await expect(sign(3)).rejects.toThrow(unreadable);
  await sign(0);
});

test('the app must sign as the user', async () => {
  const event = Event.unsigned({ kind: 1 }, ann.publicKey);
  phone.isAllowed = false;
  phone.decision = { event: JSON.stringify(Event.toJson(await Event.from({ kind: 1 }, bob))) };
  await expect(signer.signEvent(event)).rejects.toThrow('somebody else');
});

test.for([
  ['no signature', async (event: Event) => JSON.stringify(Event.toJson(event))],
  ['no event', async () => 'signed'],
  [
    'other words',
    async ({ kind }: Event) =>
      JSON.stringify(Event.toJson(await Event.from({ kind, content: 'No' }, ann))),
  ],
] as const)('an answer with %s is no signed event', async ([, answer]) => {
  const event = Event.unsigned({ kind: 13, content: 'Yes' }, ann.publicKey);
  phone.isAllowed = false;
  phone.decision = { event: await answer(event) };
  await expect(signer.signEvent(event)).rejects.toThrow(
    expect.objectContaining({ name: 'Error', message: expect.stringContaining('not signed') }),
  );
});

test('the chosen app stays chosen', async () => {
  expect(await tool.getPubKey()).toBe(ann.publicKey);
  expect(stored.get('current_signer')).toBe('amber');
  await tool.setSigner('nostr_aegis');
  await new ExternalSignerTool(phone, preferences(), signerApps).getPubKey();
  expect(phone.queries.at(-1)?.packageName).toBe('com.aegis.app');
});
