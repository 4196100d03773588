import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import { EDMessage } from './EDMessage.ts';

const [ann, bob, eve] = [await newSigner(), await newSigner(), await newSigner()];
const OWN = 'own';
const read = (tags: string[][], kind = 14, sender = 'a') =>
  EDMessage.fromInnerEvent(Event.unsigned({ kind, tags }, sender), OWN);
const people = (...names: string[]) => names.map((name) => ['p', name]);

test.for([
  [4, 'encryptNip04', 'not correct receiver, is not nip4 compatible'],
  [44, 'encryptNip44', 'not correct receiver, is not nip44 compatible'],
] as const)(
  'both sides read a message of kind %i, and nobody else',
  async ([kind, encrypt, error]) => {
    const payload = await ann[encrypt]('Hi', bob.publicKey);
    const tags = [...people(bob.publicKey), ['subContent', payload], ['e', 'reply']];
    const event = await Event.from({ kind, tags, content: 'for older clients' }, ann);
    const message = {
      sender: ann.publicKey,
      receiver: bob.publicKey,
      content: 'Hi',
      replyId: 'reply',
    };
    expect(await EDMessage.fromEncrypted(event, ann)).toMatchObject(message);
    expect(await EDMessage.fromEncrypted(event, bob)).toMatchObject(message);
    await expect(EDMessage.fromEncrypted(event, eve)).rejects.toThrow(error);
  },
);

test('a message that does not decrypt is an error, not an empty one', async () => {
  const event = await Event.from({ kind: 4, tags: people(bob.publicKey), content: 'Hi' }, ann);
  await expect(EDMessage.fromEncrypted(event, bob)).rejects.toThrow();
});

test.for([
  ['a', [], OWN],
  ['a', [OWN], OWN],
  ['a', ['a', OWN, OWN], OWN],
  [OWN, ['b'], 'b'],
  [OWN, [OWN, 'b'], 'b'],
  [OWN, [OWN], OWN],
] as const)('a message from %s to %j is for one', ([sender, names, receiver]) => {
  const message = read(people(...names), 14, sender);
  expect(message).toMatchObject({ receiver });
  expect(message?.groupId).toBeUndefined();
});

test('a group is known by its members, in whatever order they are named', () => {
  const tags = [['subject', 'Us']];
  const group = read([...people('c', 'a', 'b'), ...tags]);
  expect(group).toMatchObject({
    receiver: '',
    members: ['a', 'b', 'c'],
    subject: 'Us',
    groupId: '900150983cd24fb0d6963f7d28e17f72', // MD5 of "abc"
  });
  // Some apps leave out who writes.
  expect(read([...people('a', 'c'), ...tags], 14, 'b')?.groupId).toBe(group?.groupId);
});

test.for([
  [[['q', 'id']], 'id'],
  [
    [
      ['e', 'id'],
      ['q', 'other'],
    ],
    'id',
  ],
  [
    [
      ['q', 'other'],
      ['e', 'id'],
    ],
    'id',
  ],
  [[['q', 'nevent1broken']], ''],
  [[], ''],
])('%j answers to "%s"', ([tags, replyId]) => {
  expect(read(tags as string[][])).toMatchObject({ replyId });
});

test('a file says how to read it', () => {
  const tags = [
    ['file-type', 'image/png'],
    ['encryption-algorithm', 'aes-gcm'],
    ['decryption-key', 'key'],
    ['decryption-nonce', 'nonce'],
  ];
  const file = { mimeType: 'image/png', algorithm: 'aes-gcm', secret: 'key', nonce: 'nonce' };
  expect(read(tags, 15)).toMatchObject(file);
});
