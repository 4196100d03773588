import * as nip04 from 'nostr-tools/nip04';
import * as nip44 from 'nostr-tools/nip44';
import { generateSecretKey } from 'nostr-tools/pure';
import { describe, expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { Nip51 } from './Nip51.ts';

const key = generateSecretKey();
const ann = await newSigner(Buffer.from(key).toString('hex'));
const me = ann.publicKey;
const fullOf = (pubkey: string) => ({ pubkey, mainRelay: '', petName: '', extra: '' });

test('the muted are public, or only for their owner, in a form that others read', async () => {
  const event = await Nip51.createMutePeople(
    {
      publicPeople: [{ pubkey: 'bob', petName: 'Bob' }],
      privatePeople: [{ pubkey: 'cid' }],
      hashTags: ['cats'],
      threads: ['quarrel'],
      words: ['spoiler'],
    },
    ann,
  );
  expect(event).toMatchObject({ kind: 10000, tags: [['p', 'bob', '', 'Bob', '']] });
  expect(JSON.parse(nip04.decrypt(key, me, event.content))).toEqual([
    ['p', 'cid', '', '', ''],
    ['t', 'cats'],
    ['word', 'spoiler'],
    ['e', 'quarrel'],
  ]);
  expect(await Nip51.getLists(event, ann)).toEqual({
    owner: me,
    identifier: 'Mute',
    people: [{ ...fullOf('bob'), petName: 'Bob' }, fullOf('cid')],
    bookmarks: ['quarrel'],
    groups: [],
    words: ['spoiler'],
    hashTags: ['cats'],
    createTime: event.createdAt,
  });
});

test('a change of the muted leaves all else as another app has written it', async () => {
  const tags = [
    ['p', 'bob', 'wss://relay', 'Bob'],
    ['title', 'Enough'],
    ['p', 'dan'],
  ];
  const items = [
    ['p', 'cid'],
    ['a', '30023:eve:essay'],
    ['word', 'spoiler'],
    ['p', 'eve'],
  ];
  const content = nip44.encrypt(JSON.stringify(items), nip44.getConversationKey(key, me));
  const last = await Event.from({ kind: 10000, tags, content }, ann);
  const change = { last, people: ['bob', 'cid', 'fay'], createdAt: 100 };
  const event = await Nip51.changeMutePeople(change, ann);
  expect(event).toMatchObject({ kind: 10000, createdAt: 100, tags: tags.slice(0, 2) });
  expect(JSON.parse(nip04.decrypt(key, me, event.content))).toEqual([
    ...items.slice(0, 3),
    ['p', 'fay', '', '', ''],
  ]);
});

test('friends, chats and groups have lists of their own', async () => {
  const friends = { publicPeople: [], privatePeople: [{ pubkey: 'bob' }] };
  const friendList = await Nip51.createCategorizedPeople(friends, ann);
  expect(friendList).toMatchObject({ kind: 30000, tags: [['d', 'Chat-Friends']] });
  expect(await Nip51.fromContent(friendList.content, ann)).toMatchObject({
    people: [fullOf('bob')],
  });

  const chats = { publicIds: ['open'], privateIds: ['secret'] };
  const chatList = await Nip51.createCategorizedBookmarks(chats, ann);
  expect(chatList).toMatchObject({
    kind: 30003,
    tags: [
      ['e', 'open'],
      ['d', 'Chat-Groups'],
    ],
  });
  expect(await Nip51.getLists(chatList, ann)).toMatchObject({ bookmarks: ['open', 'secret'] });

  const garden = { groupId: 'garden', relay: 'wss://relay' };
  const groups = { publicGroups: [], privateGroups: [garden] };
  const groupList = await Nip51.createSimpleGroupList(groups, ann);
  expect(groupList).toMatchObject({ kind: 10009, tags: [] });
  expect(await Nip51.getLists(groupList, ann)).toMatchObject({ groups: [garden] });
});

test('an empty list does not show that it is empty, but a list of groups does', async () => {
  const nobody = await Nip51.createMutePeople({ publicPeople: [], privatePeople: [] }, ann);
  expect(nip04.decrypt(key, me, nobody.content)).toBe('[]');
  const nowhere = await Nip51.createSimpleGroupList({ publicGroups: [], privateGroups: [] }, ann);
  expect(nowhere.content).toBe('');
});

test.for([
  [10001, 'Pin'],
  [10005, 'Public chats'],
  [30001, 'Chat-Channels'],
] as const)('a list of kind %i is called "%s"', async ([kind, identifier]) => {
  const event = Event.unsigned({ kind, tags: [['d', 'Chat-Channels']] }, 'bob');
  expect(await Nip51.getLists(event, ann)).toMatchObject({ identifier });
});

test('other clients encrypt with NIP-44, and leave out what they do not know', async () => {
  const items = '[["p","bob"],["group","garden"],["relay","wss://relay"]]';
  const content = nip44.encrypt(items, nip44.getConversationKey(key, me));
  expect(await Nip51.fromContent(content, ann)).toMatchObject({
    people: [fullOf('bob')],
    groups: [{ groupId: 'garden', relay: '' }],
  });
});

describe('what cannot be decrypted', () => {
  const nothing = { people: [], bookmarks: [], groups: [], words: [], hashTags: [] };
  const tags = [['p', 'bob']];

  test.for(['?iv=AAAA', 'AAAA?iv=AAAA', 'hello'])('%s', async (content) => {
    expect(await Nip51.fromContent(content, ann)).toEqual(nothing);
    const own = Event.unsigned({ kind: 10000, tags, content }, me);
    await expect(Nip51.getLists(own, ann)).rejects.toThrow('cannot be read');
  });

  test('the private part of somebody else is not even tried', async () => {
    const event = Event.unsigned({ kind: 10000, tags, content: 'secret' }, 'bob');
    expect(await Nip51.getLists(event, silent)).toMatchObject({ people: [fullOf('bob')] });
  });

  test('without an answer of the signer, no list is written and none is taken for empty', async () => {
    const friends = { publicPeople: [], privatePeople: [{ pubkey: 'bob' }] };
    await expect(Nip51.createCategorizedPeople(friends, silent)).rejects.toThrow('No answer');
    const own = await Nip51.createCategorizedPeople(friends, ann);
    await expect(Nip51.getLists(own, silent)).rejects.toThrow('No answer');
  });
});

test.for(['{}', '["p"]', '[["p"]]', '[["p",5]]', '[', '[null]'])(
  'private items that are none: %s',
  async (items) => {
    const content = nip04.encrypt(key, me, items);
    await expect(Nip51.fromContent(content, ann)).rejects.toThrow();
  },
);

test('another event is no list', async () => {
  const event = Event.unsigned({ kind: 3 }, me);
  await expect(Nip51.getLists(event, ann)).rejects.toThrow('3 is not nip51 compatible');
});

const noAnswer = () => Promise.reject(new Error('No answer'));
const silent: Signer = {
  publicKey: me,
  signEvent: noAnswer,
  encryptNip04: noAnswer,
  decryptNip04: noAnswer,
  encryptNip44: noAnswer,
  decryptNip44: noAnswer,
  openGiftWrap: noAnswer,
};
