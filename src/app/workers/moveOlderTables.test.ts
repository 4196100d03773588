import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { keepChats } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import {
  addOlder,
  createOlder,
  type OlderTableName,
  olderRows,
} from '../../../tests/support/olderDatabase.ts';
import { ScriptedRelay } from '../../../tests/support/ScriptedRelay.ts';
import { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { ChannelDBISAR } from '../../chatcore/chat/channels/ChannelDBISAR.ts';
import { SecretSessionDBISAR } from '../../chatcore/chat/contacts/SecretSessionDBISAR.ts';
import {
  ChatType,
  MessageDBISAR,
  MessageStatus,
  newMessage,
} from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import { GroupDBISAR, newGroup } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { JoinRequestDBISAR } from '../../chatcore/chat/relayGroups/JoinRequestDBISAR.ts';
import { ModerationDBISAR } from '../../chatcore/chat/relayGroups/ModerationDBISAR.ts';
import { RelayGroupDBISAR } from '../../chatcore/chat/relayGroups/RelayGroupDBISAR.ts';
import { ConfigDBISAR } from '../../chatcore/common/config/ConfigDBISAR.ts';
import { newRecord, put, type RecordType } from '../../chatcore/common/database/recordType.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import { BadgeAwardDBISAR } from '../../chatcore/moment/BadgeAwardDBISAR.ts';
import { BadgeDBISAR } from '../../chatcore/moment/BadgeDBISAR.ts';
import { NoteDBISAR } from '../../chatcore/moment/NoteDBISAR.ts';
import { NotificationDBISAR } from '../../chatcore/moment/NotificationDBISAR.ts';
import { ZapRecordsDBISAR } from '../../chatcore/moment/ZapRecordsDBISAR.ts';
import type { SqlValue, Write } from '../../platform/SqlStore.ts';

const names = Object.keys(olderRows) as OlderTableName[];
const BOB = olderRows.userDB.pubKey;
const CID = 'c1'.repeat(32);

/** Stores what an earlier version would have left, and enters the circle again. */
async function bring(person: Person, ...older: Write[]): Promise<void> {
  const { database, relay } = person.core.circle;
  await database.write(...older);
  await person.leaveCircle();
  await person.enterCircle(relay);
}

/** Returns the older tables that are there. It creates all others, so a test calls it last. */
async function olderTablesOf({ core }: Person): Promise<string[]> {
  const create = (table: OlderTableName) => core.circle.database.write(createOlder(table));
  const answers = await Promise.allSettled(names.map(create));
  return names.filter((_, i) => answers[i]?.status === 'rejected');
}

const keyOf = (table: OlderTableName) => Object.keys(olderRows[table])[0] ?? '';

/** Returns a row with a value of the wrong kind in each column. */
function nonsense(table: OlderTableName): Record<string, SqlValue> {
  const damaged = Object.entries(olderRows[table]).map(([column, value]) => [
    column,
    typeof value === 'number' ? 'often' : new Uint8Array([0xff, 0]),
  ]);
  return Object.fromEntries(damaged);
}

test('each older table becomes records, and what is unreadable in it is empty', async ({ ann }) => {
  const [empty, damaged] = ['e5'.repeat(32), 'd4'.repeat(32)];
  await bring(
    ann,
    ...names.flatMap((table) => [
      createOlder(table),
      addOlder(table, olderRows[table]),
      addOlder(table, { [keyOf(table)]: empty }),
      addOlder(table, { [keyOf(table)]: null }),
      addOlder(table, { ...nonsense(table), [keyOf(table)]: damaged }),
    ]),
  );
  const records: [RecordType, object][] = [
    [
      UserDBISAR,
      {
        nickName: 'Bobby',
        lnurl: '',
        mute: true,
        blockedList: ['c1', 'd2'],
        followingList: ['1', '', 'x'],
        dmRelayList: [],
      },
    ],
    [GroupDBISAR, { privateGroupId: 'trip', members: ['b0', 'c1'], mute: true, isMLSGroup: false }],
    [ChannelDBISAR, { name: 'News', about: '', updateTime: 62, mute: false }],
    [RelayGroupDBISAR, { adminsString: '[["b0","king"]]', closed: true, private: false }],
    [SecretSessionDBISAR, { sharePubkey: 'ac', interval: 0, status: 2 }],
    [NoteDBISAR, { private: true, pTags: ['a1'], replyCount: 3, replyEventIds: ['r'] }],
    [NotificationDBISAR, { kind: 7, associatedNoteId: 'a note' }],
    [ZapRecordsDBISAR, { paidAt: 73, content: 'Thanks', findEvent: false }],
    [BadgeDBISAR, { badgeID: 'a badge', d: 'helper' }],
    [BadgeAwardDBISAR, { awardTime: 75, badgeId: 'a badge' }],
    [JoinRequestDBISAR, { createdAt: 76, content: 'Please' }],
    [ModerationDBISAR, { actionKind: 9002, users: ['a', 'b'], closed: true, private: false }],
    [ConfigDBISAR, { time: 78, proxyJson: '' }],
  ];
  for (const [type, expected] of records) {
    const found = await ann.core.circle.database.find(type, 'ORDER BY id');
    const blank = (key: string) => ({
      ...newRecord(type, {}),
      [type.key]: key,
      ...(type.name === GroupDBISAR.name && { groupId: key, isNameless: true }),
    });
    expect(found, type.name).toEqual(
      expect.arrayContaining([expect.objectContaining(expected), blank(empty), blank(damaged)]),
    );
  }
  expect(await olderTablesOf(ann)).toEqual(['ZapsDB', 'FriendRequest']);
});

test('every chat is in the list, also those of the oldest messages, which do not say what they are', async ({
  ann,
}) => {
  keepChats(ann);
  const { publicKey: me } = ann.signer;
  const { messageId: _, sender: __, ...others } = olderRows.MessageDB;
  const write = (place: object, text: string, createTime: number) => ({
    ...others,
    messageId: text,
    sender: BOB,
    decryptContent: text,
    createTime,
    groupId: '',
    ...place,
  });
  const later = ['plaintEvent', 'sessionId', 'chatType', 'subType', 'reactionEventIds'];
  const messages = [
    write({ groupId: 'trip' }, 'Who drives?', 1),
    write({ groupId: 'trip' }, 'I do', 9),
    write({ groupId: 'a channel' }, 'Good news', 8),
    write({ groupId: 'a relay group' }, 'Whose cat is this?', 7),
    write({ receiver: me }, 'Hi', 2),
    write({ sender: me, receiver: BOB, status: 0 }, 'Hello Bob', 6),
    write({ sender: me, receiver: CID }, 'Hello Cid', 5),
    write({ sender: '' }, 'an event was handled', 10),
  ].map((message) =>
    Object.fromEntries(Object.entries(message).filter(([column]) => !later.includes(column))),
  );
  await bring(
    ann,
    createOlder('ChannelDB', ['updateTime']),
    addOlder('ChannelDB', { channelId: 'a channel' }),
    createOlder('RelayGroupDB'),
    addOlder('RelayGroupDB', { groupId: 'a relay group' }),
    createOlder('MessageDB', later),
    addOlder('MessageDB', ...messages),
  );
  const rows = [
    { chatId: 'trip', chatType: ChatType.privateGroup, content: 'I do', isSingleChat: false },
    { chatId: 'a channel', chatType: ChatType.channel, content: 'Good news' },
    { chatId: 'a relay group', chatType: ChatType.relayGroup, content: 'Whose cat is this?' },
    { chatId: BOB, chatType: ChatType.private, content: 'Hello Bob', isSingleChat: true },
    { chatId: CID, chatType: ChatType.private, content: 'Hello Cid', unreadCount: 0 },
  ];
  const shown = () => ann.client.hub.sessions?.sessions.value;
  await vi.waitFor(() => expect(shown()).toMatchObject(rows));
  await ann.restartApp();
  keepChats(ann);
  await vi.waitFor(() => expect(shown()).toMatchObject(rows));

  const withBob = await ann.core.messages.loadMessagesFromDB({ receiver: BOB });
  const { failed, sent } = MessageStatus;
  expect(withBob.map(({ status }) => status)).toEqual([failed, sent]);
});

test('a notice of an earlier version follows the language from now on', async ({ ann }) => {
  const sentences = {
    'Private chat created!': { kind: 'chatStarted' },
    'note to self chat created': { kind: 'selfChatStarted' },
    'Private chat created!!': undefined,
    'Bob  joined the group': { kind: 'joined', name: 'Bob' },
    'Who left the group joined the group!': { kind: 'joined', name: 'Who left the group' },
    'Bob invite you to join the private Group': { kind: 'invitedToGroup', name: 'Bob' },
    'Bob invites you to join the private group': undefined,
    ' joined the group': undefined,
  };
  const write = (type: string) => (text: string, i: number) => ({
    ...olderRows.MessageDB,
    messageId: `${type} ${i}`,
    type,
    status: MessageStatus.sending,
    decryptContent: text,
  });
  const texts = Object.keys(sentences);
  const older = [...texts.map(write('system')), ...texts.map(write('text'))];
  await bring(ann, createOlder('MessageDB'), addOlder('MessageDB', ...older));
  const moved = await ann.core.circle.database.find(MessageDBISAR, 'ORDER BY id');
  const read = moved.map(({ decryptContent }) => noticeContent.read(decryptContent));
  expect(read).toEqual([...Object.values(sentences), ...texts.map(() => undefined)]);
  const { failed, sent } = MessageStatus;
  expect(moved.map(({ status }) => status)).toEqual(
    older.map(({ type }) => (type === 'text' ? failed : sent)),
  );
});

test('a secret chat is a chat of its own, and what was read of it does not come again', async ({
  ann,
}) => {
  keepChats(ann);
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type === 'REQ') say('EOSE', id);
  });
  const session = { ...olderRows.SecretSessionDB, relay: relay.url };
  const { sessionId } = session;
  const message = { ...olderRows.MessageDB, groupId: '', sessionId, chatType: null };
  await bring(
    ann,
    createOlder('SecretSessionDB'),
    addOlder('SecretSessionDB', session),
    createOlder('RelayDB'),
    addOlder('RelayDB', { url: relay.url, friendRequestUntil: 1_700_000_000 }),
    createOlder('MessageDB'),
    addOlder(
      'MessageDB',
      { ...message, receiver: ann.signer.publicKey },
      { ...message, messageId: 'last words', sessionId: 'a closed session', createTime: 1 },
    ),
  );
  const row = {
    chatId: session.sessionId,
    chatType: ChatType.secretChat,
    receiver: session.toPubkey,
    isSingleChat: true,
    content: 'Who drives?',
  };
  const closed = { chatId: 'a closed session', receiver: BOB, isSingleChat: true };
  await vi.waitFor(() =>
    expect(ann.client.hub.sessions?.sessions.value).toMatchObject([row, closed]),
  );
  expect(await ann.core.messages.loadMessagesFromDB({ receiver: BOB })).toEqual([]);

  const { catchUp, connect } = ann.core.circle;
  catchUp.follow({
    kinds: [1059],
    by: 'authors',
    sources: () => [session.sharePubkey],
    relayKinds: [RelayKind.secretChat],
    overlap: { entering: 0, returning: 0 },
    receive: async () => {},
  });
  await connect.connectRelays([relay.url], RelayKind.secretChat);
  const asked = expect.objectContaining({ authors: ['ac'], since: 1_700_000_000 });
  await vi.waitFor(() => expect(relay.heard).toContainEqual(['REQ', expect.any(String), asked]));
});

test('newer records stay, and so do the user’s older groups and whom they have blocked', async ({
  ann,
}) => {
  keepChats(ann);
  const { account, circle } = ann.core;
  const { publicKey: me } = ann.signer;
  await account.syncMe({ name: 'Ann', groupsList: ['new', 'trip'], blockedList: ['d2', CID] });
  const text = newMessage({ messageId: 'a message', groupId: 'trip', decryptContent: 'I do' });
  await circle.database.write(
    put(GroupDBISAR, newGroup({ privateGroupId: 'trip', name: 'Long trip' })),
    put(MessageDBISAR, { ...text, chatType: ChatType.privateGroup, createTime: 71 }),
  );
  await bring(
    ann,
    ...(['userDB', 'GroupDB', 'MessageDB'] as const).flatMap((table) => [
      createOlder(table),
      addOlder(table, olderRows[table]),
    ]),
    addOlder('userDB', { ...olderRows.userDB, pubKey: me, groupsList: '["trip","alone"]' }),
    addOlder('GroupDB', { ...olderRows.GroupDB, groupId: 'alone', name: 'Alone' }),
  );
  const { groups, messages } = ann.core;
  expect(ann.core.account.me).toMatchObject({ name: 'Ann', blockedList: ['d2', CID, 'c1'] });
  expect([...groups.myGroups.keys()]).toEqual(['new', 'trip', 'alone']);
  expect(groups.getPrivateGroupNotifier('trip').value.name).toBe('Long trip');
  expect(await messages.loadMessagesFromDB({ groupId: 'trip' })).toMatchObject([
    { decryptContent: 'I do' },
  ]);
  await vi.waitFor(async () =>
    expect(await ann.client.hub.sessions?.getSessionModel('alone')).toMatchObject({ content: '' }),
  );
});

test('a circle whose older tables cannot be moved opens all the same, and tries it again', async ({
  ann,
}) => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => complaint.mockRestore());
  const fail = `CREATE TRIGGER full BEFORE INSERT ON ${MessageDBISAR.name}
    BEGIN SELECT RAISE(ABORT, 'no space'); END`;
  await bring(ann, createOlder('MessageDB'), addOlder('MessageDB', olderRows.MessageDB), {
    table: '',
    sql: fail,
    rows: [[]],
  });
  expect(complaint).toHaveBeenCalledWith(expect.stringContaining('MessageDB'), expect.any(Error));
  const trip = () => ann.core.messages.loadMessagesFromDB({ groupId: 'trip' });
  expect(await trip()).toEqual([]);
  await bring(ann, { table: '', sql: 'DROP TRIGGER full', rows: [[]] });
  expect(await trip()).toMatchObject([{ messageId: 'a message' }]);
  expect(await olderTablesOf(ann)).toEqual([]);
});
