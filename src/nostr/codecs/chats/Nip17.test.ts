import { hexToBytes } from '@noble/hashes/utils.js';
import { unwrapEvent, wrapEvent } from 'nostr-tools/nip59';
import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { currentUnixTimestampSeconds } from '../../currentUnixTimestampSeconds.ts';
import { Event, type EventJson } from '../../Event.ts';
import { generate64RandomHexChars } from '../../Keychain.ts';
import published from '../../vectors/gift-wrap.json' with { type: 'json' };
import { tasks } from '../../worker/tasks.ts';
import { Nip19 } from '../identifiers/Nip19.ts';
import { Nip17 } from './Nip17.ts';
import { SEAL } from './Nip59.ts';

const bobsKey = generate64RandomHexChars();
const [ann, bob, eve] = [await newSigner(), await newSigner(bobsKey), await newSigner()];
const receiver = bob.publicKey;

test('opens the published gift wrap', async () => {
  const reader = await newSigner(Nip19.decodePrivkey(published.recipientNsec));
  const inner = await reader.openGiftWrap(Event.fromJson(published.wrap));
  expect(Event.toJson(inner)).toEqual({ ...published.inner, sig: '' });
});

test('a message reaches its receiver, and tells nobody else who wrote it', async () => {
  const innerEvent = await Nip17.encodeInnerEvent({ receiver, content: 'Hi' }, ann);
  const wrap = await Nip17.encode(innerEvent, { receiver }, ann, tasks);
  expect(await bob.openGiftWrap(wrap)).toEqual({ ...innerEvent, sig: '', isSealed: true });
  await expect(eve.openGiftWrap(wrap)).rejects.toThrow(
    expect.objectContaining({ name: 'Unreadable' }),
  );

  expect(wrap.tags).toEqual([['p', receiver]]);
  expect([ann.publicKey, receiver]).not.toContain(wrap.pubkey);
  const age = currentUnixTimestampSeconds() - wrap.createdAt;
  expect(age >= 0 && age < 172_800).toBe(true);
});

test('other clients understand it, and the other way round', async () => {
  const innerEvent = await Nip17.encodeInnerEvent({ receiver, content: 'Hi' }, ann);
  const wrap = await Nip17.encode(innerEvent, { receiver }, ann, tasks);
  expect(unwrapEvent(Event.toJson(wrap), hexToBytes(bobsKey))).toMatchObject({
    id: innerEvent.id,
    content: 'Hi',
  });
  const received = wrapEvent({ kind: 14, content: 'Ho' }, hexToBytes(bobsKey), ann.publicKey);
  expect(await ann.openGiftWrap(Event.fromJson(received))).toMatchObject({
    pubkey: receiver,
    content: 'Ho',
  });
});

test.for([
  [{ receiver: 'b', replyId: 'r', expiration: 5 }, 14, ['p b', 'e r ', 'expiration 5']],
  [
    { members: ['c', 'b'], subject: 'Us', subContent: '{}' },
    14,
    ['p c', 'p b', 'subContent {}', 'subject Us'],
  ],
  [{ receiver: 'b', members: ['c', 'b'] }, 14, ['p b', 'p c']],
  [
    { encryptedFile: { mimeType: 'image/png', algorithm: 'x', key: 'k', nonce: 'n' } },
    15,
    [
      'file-type image/png',
      'encryption-algorithm aes-gcm',
      'decryption-key k',
      'decryption-nonce n',
    ],
  ],
] as const)('the tags of %j', async ([message, kind, tags]) => {
  const event = await Nip17.encodeInnerEvent({ content: '', ...message } as never, ann);
  expect(event.kind).toBe(kind);
  expect(event.tags.map((tag) => tag.join(' '))).toEqual(tags);
});

async function sealed(inner: Partial<EventJson>): Promise<Event> {
  const content = await ann.encryptNip44(JSON.stringify(inner), receiver);
  return Event.from({ kind: SEAL, content }, ann);
}
const message = (publicKey: string) => Event.toJson(Event.unsigned({ kind: 14 }, publicKey));
const fromAnn = message(ann.publicKey);
const { id: _, sig: __, ...withoutId } = fromAnn;
const signed = await Event.from({ kind: 1 }, eve);
const welcome = Event.unsigned({ kind: 444 }, eve.publicKey);

test.for<[name: string, event: Event, error: string]>([
  [
    'a seal that was changed',
    { ...(await sealed(withoutId)), tags: [['x']] },
    'Invalid seal signature',
  ],
  [
    'a message of somebody else',
    await sealed(message(eve.publicKey)),
    'Seal pubkey does not match',
  ],
  ['the id of another message', await sealed({ ...withoutId, id: signed.id }), 'wrong id'],
  ['a seal around no event', await sealed({}), 'no text'],
  ['a message that nobody has sealed', Event.fromJson(message(ann.publicKey)), 'Nobody has signed'],
  ['a welcome with the id of another event', { ...welcome, id: signed.id }, 'wrong id'],
])('refuses %s', async ([, event, error]) => {
  await expect(bob.openGiftWrap(await tasks.wrapEvent(event, { receiver }))).rejects.toThrow(error);
});

test.for([
  [
    'a message without an id',
    await sealed(withoutId),
    { ...Event.fromJson(fromAnn), isSealed: true },
  ],
  ['an event that is signed itself', signed, signed],
  ['a welcome, which nobody signs', { ...welcome, id: '' }, welcome],
] as const)('accepts %s', async ([, event, opened]) => {
  const wrap = await tasks.wrapEvent(event, { receiver });
  expect(await bob.openGiftWrap(wrap)).toEqual(opened);
});

test('only a gift wrap is opened, and one that fails does not hold up the others', async () => {
  const wrap = await tasks.wrapEvent(signed, { receiver });
  const opened = await Promise.allSettled([signed, wrap].map((event) => bob.openGiftWrap(event)));
  expect(opened).toMatchObject([
    { reason: { message: '1 is not nip59 compatible', name: 'Unreadable' } },
    { value: signed },
  ]);
});
