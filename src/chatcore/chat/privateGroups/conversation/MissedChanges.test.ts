import { afterEach, beforeEach, expect, vi } from 'vitest';
import type { Peers } from '../../../../../dev/startPeers.ts';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  isNamed,
  join,
  meet,
  readsIn,
  remove,
  rename,
  say,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import type { MoodyRelay } from '../../../../../tests/support/MoodyRelay.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';

const PATIENCE = 20_000;
const MINUTE = 60_000;
const DAY = 1440 * MINUTE;

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test('whoever has missed a change that the relay has deleted is told so until they are invited again', async ({
  ann,
  bob,
  cid,
  peers,
  relay,
}) => {
  await bob.enterCircle(relay.url);
  const group = await startGroup(ann, [bob, cid]);
  await bob.leaveCircle();
  pass(DAY);
  await rename(ann, group, 'Lake');
  await isNamed(cid, group, 'Lake');
  forgetLast(peers, relay);
  await say(cid, group, 'Who brings a tent?');

  await bob.enterCircle(relay.url);
  await cannotRead(bob, group);
  expect(recordOf(bob, group).isLeftBehind).toBe(false); // the change may still come
  pass(2 * MINUTE);
  await bob.enterCircle(relay.url);
  await vi.waitUntil(() => recordOf(bob, group).isLeftBehind, PATIENCE);

  await say(bob, group, 'Can you add me again?');
  await readsIn(ann, group, ['Who brings a tent?', 'Can you add me again?']);
  await remove(ann, group, bob);
  pass(MINUTE);
  await add(ann, group, bob);
  await vi.waitUntil(() => !recordOf(bob, group).isLeftBehind, PATIENCE);
  await areTogether(group, ann, bob, cid);
});

test('a change that comes late is no reason for worry', async ({ ann, bob, cid, peers, relay }) => {
  await bob.enterCircle(relay.url);
  const group = await startGroup(ann, [bob, cid]);
  await bob.leaveCircle();
  pass(DAY);
  await rename(ann, group, 'Lake');
  await isNamed(cid, group, 'Lake');
  const remember = forgetLast(peers, relay);
  await say(cid, group, 'Who brings a tent?');
  await bob.enterCircle(relay.url);
  await cannotRead(bob, group);
  remember();
  pass(2 * MINUTE);
  await bob.enterCircle(relay.url);
  await readsIn(bob, group, ['Who brings a tent?']);
  expect(recordOf(bob, group)).toMatchObject({ unreadableSince: 0, isLeftBehind: false });
});

test('a change that waited for days on the phone of its author is found', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const group = await startGroup(ann, [bob, cid]);
  pass(4 * DAY);
  await say(ann, group, 'Four days later');
  await readsIn(bob, group, ['Four days later']);
  await bob.leaveCircle();
  pass(-3 * DAY);
  await rename(ann, group, 'Lake');
  await isNamed(cid, group, 'Lake');
  pass(3 * DAY + MINUTE);
  await say(cid, group, 'Who brings a tent?');
  await bob.enterCircle(peers.relayUrl);
  await readsIn(bob, group, ['Four days later', 'Who brings a tent?']);
});

test('what was written before somebody came is nothing that they have missed', async ({
  ann,
  bob,
  cid,
}) => {
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid);
  pass(10 * MINUTE);
  await say(bob, group, 'My clock is ahead');
  pass(-10 * MINUTE);
  await add(ann, group, cid);
  await join(cid, group);
  await vi.waitUntil(() => cid.core.groups.hasCaughtUp(group), PATIENCE);
  expect(recordOf(cid, group).unreadableSince).toBe(0);
});

function recordOf({ core }: Person, { privateGroupId }: GroupDBISAR): GroupDBISAR {
  return core.groups.getPrivateGroupNotifier(privateGroupId).value;
}

async function cannotRead(person: Person, group: GroupDBISAR): Promise<void> {
  await vi.waitUntil(() => recordOf(person, group).unreadableSince, PATIENCE);
  await vi.waitUntil(() => person.core.groups.hasCaughtUp(group), PATIENCE);
}

function pass(milliseconds: number): void {
  vi.setSystemTime(Date.now() + milliseconds);
}

/** Whoever comes through `relay` doesn't get the last event any more, until the returned function is called. */
function forgetLast(peers: Peers, relay: MoodyRelay): () => void {
  const forgotten = peers.relay.events()[0]?.id;
  relay.toClient = (frame) => (frame[2]?.id === forgotten ? [] : [frame]);
  return () => {
    relay.toClient = (frame) => [frame];
  };
}
