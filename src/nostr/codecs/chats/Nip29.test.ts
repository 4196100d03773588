import { describe, expect, onTestFinished, test } from 'vitest';
import { TestClient } from '../../../../dev/relay/TestClient.ts';
import { startPeers } from '../../../../dev/startPeers.ts';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import { GroupActionKind } from './GroupActionKind.ts';
import { GroupAdmin } from './GroupAdmin.ts';
import { GroupModeration } from './GroupModeration.ts';
import { Nip29 } from './Nip29.ts';

const ANN = 'a'.repeat(64);
const BOB = 'B'.repeat(64);
const ann = await newSigner();

/** "h garden, private" */
const tagsOf = (text: string) => text.split(', ').map((tag) => tag.split(' '));
const received = (kind: number, tags: string, content = '') =>
  Event.unsigned({ kind, tags: tagsOf(tags), content }, ANN);

describe('what admins do', () => {
  const { editMetadata } = GroupModeration;
  const moderation: GroupModeration = {
    ...editMetadata({ groupId: 'garden', about: 'Flowers' }),
    content: 'because',
    users: ['Bob', 'Cid'],
    eventId: 'weed',
    closed: false,
  };

  test.for<[GroupActionKind, number, string]>([
    [GroupActionKind.addUser, 9000, 'p Bob, p Cid, h garden'],
    [GroupActionKind.removeUser, 9001, 'p Bob, p Cid, h garden'],
    [
      GroupActionKind.editMetadata,
      9002,
      'name Sovna, about Flowers, picture , private, open, h garden',
    ],
    [GroupActionKind.addPermission, 9000, 'p Bob bishop, p Cid bishop, h garden'],
    [GroupActionKind.removePermission, 9000, 'p Bob, p Cid, h garden'],
    [GroupActionKind.deleteEvent, 9005, 'e weed, h garden'],
    [GroupActionKind.editGroupStatus, 9006, 'private, open, h garden'],
    [GroupActionKind.deleteGroup, 9008, 'h garden'],
  ])('$label is sent as kind %i', async ([actionKind, kind, tags]) => {
    const event = await Nip29.encodeGroupModeration({ ...moderation, actionKind }, ann);
    expect(event).toMatchObject({ kind, tags: tagsOf(tags), content: 'because' });
  });

  test('an invitation gives no reason and leaves the code to the relay', async () => {
    const invitation = { ...moderation, actionKind: GroupActionKind.createInvite };
    expect(await Nip29.encodeGroupModeration(invitation, ann)).toMatchObject({
      kind: 9009,
      tags: tagsOf('code , h garden'),
      content: '',
    });
  });

  test('what was sent is read by the others', async () => {
    const sent = GroupModeration.deleteEvent({ groupId: 'garden', eventId: 'weed' });
    const event = await Nip29.encodeGroupModeration(sent, ann);
    expect(Nip29.decodeModeration(event)).toEqual({
      ...sent,
      moderationId: event.id,
      pubkey: ann.publicKey,
      createdAt: event.createdAt,
    });
  });
});

test.for([
  ['d garden, private, closed, name Roses', { private: true, closed: true, name: 'Roses' }],
  ['d garden, public, private, open', { private: false, closed: false, name: '' }],
  ['about Flowers', { groupId: '', id: "wss://relay'", about: 'Flowers' }],
] as const)('a group that says "%s"', ([tags, group]) => {
  expect(Nip29.decodeMetadata(received(39000, tags), 'wss://relay')).toMatchObject(group);
});

test('admins may do what their role allows, or what is written beside it', () => {
  const tags = [
    `p ${ANN} king put-user`,
    `p ${BOB} bishop`,
    `p ${ANN} gardener delete-event delete-group-status`,
    `p ${ANN} constructor`,
    `p ${ANN.slice(1)} king`,
    `p ${ANN.slice(1)}g king`,
  ].join(', ');
  const { all, addUser, removeUser, deleteEvent, deleteGroup } = GroupActionKind;
  const admins = Nip29.decodeGroupAdmins(received(39001, tags));
  expect(admins).toEqual([
    { pubkey: ANN, role: 'king', permissions: all },
    { pubkey: BOB, role: 'bishop', permissions: [addUser, removeUser, deleteEvent] },
    { pubkey: ANN, role: 'gardener', permissions: [deleteEvent, deleteGroup] },
    { pubkey: ANN, role: 'constructor', permissions: [] },
  ]);
  const stored: string[][] = JSON.parse(JSON.stringify(admins.map(GroupAdmin.toJson)));
  expect(stored[2]).toEqual([ANN, 'gardener', 'delete-event', 'delete-group']);
  expect(stored.map(GroupAdmin.fromJson)).toEqual(admins);
});

test('members are those with a key', () => {
  const event = received(39002, `p ${ANN}, p nobody, p ${BOB}, p ${ANN}`);
  expect(Nip29.decodeGroupMembers(event)).toEqual([ANN, BOB, ANN]);
});

test('a message, from one member to the others', async () => {
  const message = {
    groupId: 'garden',
    content: 'Hello',
    replyId: 'question',
    createAt: 1_700_000_000,
  };
  const plain = await Nip29.encodeGroupMessageReply({ ...message, subContent: '' }, ann);
  expect(plain).toMatchObject({ kind: 9, tags: tagsOf('h garden, q question  ') });
  expect(Nip29.decodeGroupMessage(plain)).toEqual({
    ...message,
    messageId: plain.id,
    pubkey: ann.publicKey,
    previous: [],
  });
  const rich = await Nip29.encodeGroupMessageReply({ ...message, subContent: '{}' }, ann);
  expect(rich.content).toBe('Hello');
  expect(Nip29.decodeGroupMessage(rich).content).toBe('{}');
});

test('a note and a request to join', () => {
  const note = received(11, 'h garden, previous 01234567 89abcdef, previous fedcba98', 'Hello');
  expect(Nip29.decodeGroupNote(note)).toMatchObject({
    groupId: 'garden',
    note: { noteId: note.id, content: 'Hello' },
    previous: ['01234567', '89abcdef'],
  });
  const request = received(9021, 'h garden', 'Please');
  expect(Nip29.decodeJoinRequest(request)).toEqual({
    requestId: request.id,
    groupId: 'garden',
    pubkey: ANN,
    createdAt: request.createdAt,
    content: 'Please',
  });
});

test('whichever comes first names the group', () => {
  expect(Nip29.getGroupIdFromEvent(received(39000, 'h garden, d kitchen'))).toBe('garden');
  expect(Nip29.getGroupIdFromEvent(received(39000, 'name Roses'))).toBeUndefined();
});

test('a relay does what the admin asks, and tells what the group is now', async () => {
  const peers = await startPeers();
  onTestFinished(() => peers.close());
  const client = await TestClient.connect(peers.relayUrl);
  const publish = (event: Event) => client.publish(Event.toJson(event));
  const about = 'Flowers';
  const action = { groupId: 'garden', content: '' };
  const message = await Nip29.encodeGroupMessageReply({ ...action, content: 'Hello' }, ann);
  for (const event of [
    await Nip29.encodeCreateGroup(action, ann),
    await Nip29.encodeGroupModeration(GroupModeration.editMetadata({ ...action, about }), ann),
    await Nip29.encodeAddPermission({ ...action, users: [ANN] }, ann),
    message,
    await Nip29.encodeDeleteEvent({ ...action, eventId: message.id }, ann),
  ]) {
    expect(await publish(event)).toMatchObject({ isAccepted: true });
  }

  const find = async (kind: number) => {
    const [json] = await client.find({ kinds: [kind], '#d': ['garden'] });
    return Event.fromJson(json);
  };
  const group = { groupId: 'garden', name: 'Sovna', about, private: true, closed: true };
  expect(Nip29.decodeMetadata(await find(39000), peers.relayUrl)).toMatchObject(group);
  expect(Nip29.decodeGroupAdmins(await find(39001))).toMatchObject([
    { pubkey: ann.publicKey, role: 'king' },
    { pubkey: ANN, role: 'bishop' },
  ]);
  expect(Nip29.decodeGroupMembers(await find(39002))).toEqual([ann.publicKey, ANN]);
  expect(await client.find({ ids: [message.id] })).toEqual([]);
});

describe('refused', () => {
  test.for<[(event: Event) => unknown, Event, string]>([
    [Nip29.decodeModeration, received(9009, 'h garden'), '9009 is not nip29 compatible'],
    [Nip29.decodeModeration, received(9007, 'h garden'), '9007 is not nip29 compatible'],
    [Nip29.decodeModeration, received(9000, 'p'), '"p"'],
    [Nip29.decodeGroupAdmins, received(39001, `p ${ANN}`), 'role'],
    [Nip29.decodeGroupAdmins, received(39001, `p ${ANN} cook fry`), 'Invalid permission name: fry'],
    [Nip29.decodeGroupMessage, received(11, 'h garden'), '11 is not nip29 compatible'],
  ])('%o of %o', ([decode, event, reason]) => {
    expect(() => decode(event)).toThrow(reason);
  });
});
