import { expect, onTestFinished, test as plainTest, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { keysOf } from '../../../../tests/clients/groups.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event, type EventDraft } from '../../../nostr/Event.ts';
import { Filter } from '../../../nostr/Filter.ts';
import { ChatType, newMessage } from '../messages/MessageDBISAR.ts';
import { noticeContent } from '../messages/noticeContent.ts';
import { JoinRequestDBISAR } from './JoinRequestDBISAR.ts';
import { getHostAndGroupId } from './relayGroupEntry.ts';

const groupId = 'trains';

/** Each event has a second of its own. */
let time = currentUnixTimestampSeconds() - 100;

async function publish(
  { core, signer }: Person,
  kind: number,
  tags: string[][] = [],
  values: Partial<EventDraft> = {},
) {
  const event = await Event.from(
    { kind, tags: [['h', groupId], ...tags], createdAt: time++, ...values },
    signer,
  );
  const { status, message } = await core.circle.connect.sendEvent(event);
  expect(status, message).toBe(true);
  return event;
}

/** As if the list had come from another app. */
const list = async ({ core }: Person, ...relayGroupsList: string[]) => {
  await core.account.syncMe({ relayGroupsList });
  return core.relayGroups.getRelayGroupNotifier(groupId);
};

async function linesIn({ core }: Person, id = groupId): Promise<string[]> {
  const messages = await core.messages.loadMessagesFromDB({ groupId: id, since: 0 });
  return messages.map(
    ({ decryptContent }) => noticeContent.read(decryptContent)?.kind ?? decryptContent,
  );
}

test('people read what happens in a group, as its relay tells it', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const { database } = ann.core.circle;
  await publish(ann, 9007);
  await publish(ann, 9002, [['name', 'Railways'], ['private'], ['closed']]);
  const [annsKey = '', bobsKey = ''] = keysOf([ann, bob]);
  const hello = await publish(cid, 9, [], { content: 'Hello' });
  const answer = await publish(ann, 10, [['q', hello.id]], { content: 'Welcome' });
  const heart = await publish(cid, 7, [['e', answer.id]], { content: '+' });
  const note = await publish(ann, 11, [], { content: 'Timetable' });
  await publish(cid, 12, [['e', note.id, '', 'root']], { content: 'Thanks' });
  const entry = `${peers.relayUrl}'${groupId}`;
  const group = await list(bob, entry);
  await eventually(async () => expect((await linesIn(bob)).sort()).toEqual(['Hello', 'Welcome']));
  expect(group.value).toMatchObject({
    name: 'Railways',
    private: true,
    members: [annsKey],
    mute: true,
  });
  const { messages, notes, relayGroups } = bob.core;
  await eventually(async () => {
    expect(await notes.get(note.id)).toMatchObject({ groupId, replyCount: 1 });
    const message = await messages.loadMessageDBFromDB(answer.id);
    expect(message).toMatchObject({ replyId: hello.id, reactionEventIds: [heart.id] });
  });

  // Those who can let people in hear who wants to.
  await list(ann, entry);
  await eventually(() => expect(ann.core.relayGroups.mayDelete(groupId)).toBe(true));
  const { id: requestId } = await publish(bob, 9021, [], { content: 'Please' });
  await eventually(async () =>
    expect(await database.find(JoinRequestDBISAR)).toMatchObject([{ requestId, author: bobsKey }]),
  );
  expect(await bob.core.circle.database.find(JoinRequestDBISAR)).toEqual([]);
  await publish(ann, 9000, [['p', bobsKey]]);
  await eventually(async () => expect(await linesIn(bob)).toContain('joined'));
  expect(group.value.members).toEqual([annsKey, bobsKey]);

  expect(relayGroups.mayDelete(groupId)).toBe(false);
  expect(await relayGroups.deleteMessageFromRelay(groupId, hello.id)).toMatchObject({
    status: false,
  });
  const deletion = await ann.core.relayGroups.deleteMessageFromRelay(groupId, hello.id);
  expect(deletion).toMatchObject({ status: true });
  await publish(ann, 9006, [['public'], ['closed']]);
  await publish(cid, 9022);
  await publish(ann, 9008);
  const lines = ['Welcome', 'joined', 'closedPublicGroup', 'left', 'deletedByAdmin'];
  await eventually(async () => expect((await linesIn(bob)).sort()).toEqual(lines.sort()));

  // It stays away while other apps list it, until the user has left it there, too, and joined it again.
  await relayGroups.remove(groupId);
  const others = { tags: [['h', 'ships']] };
  await publish(ann, 9007, [], others);
  await publish(ann, 9, [], { ...others, content: 'Ahoy' });
  const ships = `${peers.relayUrl}'ships`;
  await list(bob, entry, ships);
  await eventually(async () => expect(await linesIn(bob, 'ships')).toEqual(['Ahoy']));
  expect(await linesIn(bob)).toEqual([]);
  await list(bob, ships);
  await list(bob, ships, entry);
  await eventually(async () => expect(await linesIn(bob)).toContain('Welcome'));
});

test('on a relay that keeps what anybody sends, only its own lists count', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const inGroup = (kind: number, { signer }: Person, tags: string[][], content = '') =>
    Event.from({ kind, tags: [['h', groupId], ...tags], content, createdAt: time++ }, signer);
  const ofGroup = (kind: number, { signer }: Person, tags: string[][], createdAt?: number) =>
    Event.from({ kind, tags: [['d', groupId], ...tags], createdAt }, signer);
  const [annsKey = '', cidsKey = '', dansKey = ''] = keysOf([ann, cid, dan]);
  const hello = await inGroup(9, cid, [], 'Hello');
  const spam = await inGroup(9, cid, [], 'Spam');
  const later = hello.createdAt + 1000;
  const events = [
    hello,
    spam,
    // Dan is the relay, and Ann its admin.
    await ofGroup(39000, dan, [['name', 'Railways']]),
    await ofGroup(39001, dan, [['p', annsKey, 'king']]),
    await ofGroup(39000, cid, [['name', 'Forged']], later),
    await ofGroup(39001, cid, [['p', cidsKey, 'king']], later),
    await inGroup(9, cid, [['h', 'elsewhere']], 'In two groups'),
    await inGroup(9005, cid, [['e', hello.id]]),
    await inGroup(9008, cid, []),
    await inGroup(9005, ann, [['e', 'private']]),
    await inGroup(9005, ann, [['e', spam.id]]),
  ];
  const relay = await ScriptedRelay.start((say, type, id, ...filters: Filter[]) => {
    if (type !== 'REQ') return;
    for (const event of events)
      if (filters.some((filter) => Filter.fits(filter, event)))
        say('EVENT', id, Event.toJson(event));
    say('EOSE', id);
  });
  const { core } = bob;
  vi.spyOn(core.circle.needs, 'httpFetch').mockResolvedValue(Response.json({ pubkey: dansKey }));
  core.messages.saveMessageToDB(newMessage({ messageId: 'private', chatType: ChatType.private }));
  // This id would mix its messages with those of a person.
  const group = await list(bob, `${relay.url}'${groupId}`, `${relay.url}'${annsKey}`);
  await core.account.getUserInfo(annsKey);
  await eventually(async () => expect(await linesIn(bob)).toEqual(['Hello']));
  expect(group.value).toMatchObject({ name: 'Railways', relayPubkey: dansKey });
  expect(await core.messages.loadMessageDBFromDB('private')).toBeDefined();
});

test('the lists are followed again when their relay has ended the subscription', async ({
  bob,
}) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const named = async (name: string) => {
    const tags = [
      ['d', groupId],
      ['name', name],
    ];
    return Event.toJson(await Event.from({ kind: 39000, tags, createdAt: time++ }, bob.signer));
  };
  const questions: string[] = [];
  const relay = await ScriptedRelay.start((say, type, id, filter) => {
    if (type !== 'REQ') return;
    if (filter.kinds.includes(39000)) questions.push(id);
    say('EOSE', id);
  });
  const relayKey = Response.json({ pubkey: bob.signer.publicKey });
  vi.spyOn(bob.core.circle.needs, 'httpFetch').mockImplementation(async () => relayKey.clone());
  const group = await list(bob, `${relay.url}'${groupId}`);
  for (const [i, name] of ['Railways', 'Trams'].entries()) {
    await vi.waitFor(() => {
      vi.advanceTimersByTime(500);
      expect(questions).toHaveLength(i + 1);
    }, 10_000);
    relay.say('EVENT', questions[i], await named(name));
    await vi.waitFor(() => expect(group.value.name).toBe(name), 10_000);
    relay.say('CLOSED', questions[i], 'error: too busy');
  }
});

plainTest.each([
  ["relay.example'abc", 'wss://relay.example', 'abc'],
  ["ws://h'abc", 'ws://h', 'abc'],
  ['abc', '', 'abc'],
  ["'abc", '', 'abc'],
  ["wss://a'b'c", 'wss://a', "b'c"],
])('%s is a group on a relay', (entry, relay, id) => {
  expect(getHostAndGroupId(entry)).toEqual({ relay, groupId: id });
});
