import { expect, onTestFinished, vi } from 'vitest';
import { startPeers } from '../../../../dev/startPeers.ts';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import type { Filter } from '../../../nostr/Filter.ts';
import { Unreadable } from '../../../nostr/Unreadable.ts';
import { withResolvers } from '../../../platform/threads/withResolvers.ts';
import type { Feed } from './Feed.ts';
import { RelayKind } from './RelayKind.ts';

const GROUP_EVENT = 445;
const HOUR = 3600;
const DAY = 24 * HOUR;

const groupOf = ({ tags }: Event) => tags[0]?.[1] ?? '';

interface Follower extends Omit<Feed, 'receive'> {
  /** Fails when the event cannot be handled. */
  handle(event: Event): Promise<void>;
  heard: string[];
}

/** Follows groups, and notes what comes: all that comes together, or nothing of it. */
function follow(
  person: Person,
  groups: string[],
  { handle, heard = [], ...feed }: Partial<Follower> = {},
) {
  const followed = person.core.circle.catchUp.follow({
    kinds: [GROUP_EVENT],
    by: '#h',
    sources: () => groups,
    relayKinds: [RelayKind.circleRelay],
    overlap: { entering: DAY, returning: HOUR },
    turnOf: groupOf,
    receive: async (events) => {
      for (const event of events) await handle?.(event);
      heard.push(...events.map(({ content }) => content));
    },
    ...feed,
  });
  return { heard, followed };
}

async function write(person: Person, group: string, content: string, createdAt?: number) {
  const draft = { kind: GROUP_EVENT, tags: [['h', group]], content, createdAt };
  const { connect, relay } = person.core.circle;
  await connect.waitForRelayConnection({ relay });
  const event = await Event.from(draft, person.signer);
  const { status, message } = await connect.sendEvent(event, { toRelays: [relay] });
  expect(status, message).toBe(true);
  return event;
}

/** A circle whose relay gives ten events at a time. `asked` are the filters that it got for what groups have sent. */
async function startRelay(whenAsked: (filter: Filter) => void = () => {}) {
  const asked: Filter[] = [];
  const log = (line: string) => {
    const [, filter] = /"REQ","\w+",(\{"kinds":\[445\][^{}]*\})\]/.exec(line) ?? [];
    if (!filter || filter.includes('"limit":0')) return;
    asked.push(JSON.parse(filter));
    whenAsked(JSON.parse(filter));
  };
  const [mostAhead, mostFrames] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const peers = await startPeers({ mostEvents: 10, mostAhead, mostFrames, log });
  onTestFinished(peers.close);
  return { ...peers, asked };
}

/** Whose events were asked for, and from when on: the first page of each question. */
function missed(asked: Filter[]): string[] {
  const stored = asked.filter(({ until }) => !until);
  return stored.map((filter) => `${filter['#h']} since ${filter.since}`);
}

function minuteNow(): number {
  const now = currentUnixTimestampSeconds();
  return now - (now % 60);
}

test('what was missed comes page by page, also when the connection is cut, and the oldest is told first', async ({
  ann,
  bob,
}) => {
  let pages = 0;
  const { relay, relayUrl } = await startRelay(({ until }) => {
    if (until && ++pages === 3) relay.drop();
  });
  await bob.enterCircle(relayUrl);
  const start = currentUnixTimestampSeconds() - 1000;
  // One second fills a whole page, and there are older ones.
  const times = Array.from({ length: 44 }, (_, i) => start + (i < 12 ? i : Math.max(12, i - 9)));
  await Promise.all(times.map((time, i) => write(bob, 'one', `${time} ${i}`, time)));
  await write(bob, 'two', 'Hello');
  await write(bob, 'three', 'Not for Ann');

  await ann.enterCircle(relayUrl);
  const caughtUp = vi.fn();
  const { heard } = follow(ann, ['one', 'two'], { caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalledOnce());
  const inOne = heard.filter((text) => text !== 'Hello');
  expect(inOne.map((text) => Number(text.split(' ')[0]))).toEqual(times);
  expect(heard).toHaveLength(times.length + 1);
});

test('what was missed comes also where each connection is lost before all of it is there', async ({
  ann,
  bob,
}) => {
  let pages = 0;
  const { relay, relayUrl } = await startRelay(({ until, since }) => {
    if (until && since !== until && ++pages % 3 === 0) relay.drop();
  });
  await bob.enterCircle(relayUrl);
  const start = currentUnixTimestampSeconds() - 10_000;
  const texts = Array.from({ length: 60 }, (_, i) => `Message ${i}`);
  await Promise.all(texts.map((text, i) => write(bob, 'one', text, start + i)));
  await ann.enterCircle(relayUrl);
  const { heard } = follow(ann, ['one']);
  await vi.waitFor(() => expect(heard.length).toBeGreaterThan(59), 25_000);
  expect(heard).toEqual(texts);
});

test('the newest messages come also where each connection is lost before the last hour is there', async ({
  ann,
  bob,
}) => {
  const now = currentUnixTimestampSeconds();
  let hourIsTooMuch = false;
  let cuts = 0;
  const { relay, relayUrl } = await startRelay(({ since = 0 }) => {
    if (!hourIsTooMuch || since > now - 600) return;
    cuts++;
    relay.drop();
  });
  await bob.enterCircle(relayUrl);
  await ann.enterCircle(relayUrl);
  let canWrite = () => false;
  const caughtUp = vi.fn(() => canWrite());
  const overlap = { entering: DAY, returning: HOUR, urgent: 300 };
  const { heard, followed } = follow(ann, ['one'], { caughtUp, overlap });
  await eventually(() => expect(caughtUp).toHaveBeenCalledOnce());
  canWrite = () => followed.hasCaughtUp('one');
  await write(bob, 'one', 'Hello');
  await eventually(() => expect(heard).toEqual(['Hello']));

  hourIsTooMuch = true;
  relay.drop();
  await eventually(() => expect(cuts).toBe(1));
  const { connect } = ann.core.circle;
  connect.closeConnect(relayUrl);
  await write(bob, 'one', 'News');
  await write(bob, 'one', 'From a slow clock', now - 1800);
  await connect.connect(relayUrl, RelayKind.circleRelay);
  await eventually(() => expect(heard).toEqual(['Hello', 'News']));
  expect(caughtUp).toHaveReturnedWith(true);
  await eventually(() => expect(cuts).toBe(2));
  hourIsTooMuch = false;
  await eventually(() => expect(heard).toEqual(['Hello', 'News', 'From a slow clock']));
});

test('each start of the app begins with the newest messages until what is older has come, too', async ({
  ann,
  bob,
}) => {
  const start = Date.now();
  let isCut = false;
  const { relay, relayUrl, asked } = await startRelay(({ since = 0 }) => {
    if (isCut && since < start / 1000 - 600) relay.drop();
  });
  const overlap = { entering: DAY, returning: HOUR, urgent: 300 };
  const followAgain = async () => {
    await ann.enterCircle(relayUrl);
    return follow(ann, ['one'], { overlap }).heard;
  };
  await bob.enterCircle(relayUrl);
  const first = await followAgain();
  await write(bob, 'one', 'Hello');
  await eventually(() => expect(first).toEqual(['Hello']));
  await ann.leaveCircle();

  await write(bob, 'one', 'From a slow clock', Math.floor(start / 1000) - 1800);
  vi.useFakeTimers({ toFake: ['Date'], now: start + 3 * DAY * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  isCut = true;
  for (const text of ['News', 'More']) {
    await write(bob, 'one', text);
    asked.length = 0;
    const heard = await followAgain();
    await eventually(() => expect(heard).toEqual([text]));
    await ann.leaveCircle();
  }
  expect(asked[0]?.since).toBeGreaterThan(Date.now() / 1000 - 600);
  isCut = false;
  const last = await followAgain();
  await eventually(() => expect(last).toEqual(['From a slow clock']));
});

test('each chat has its own mark on each relay, and it follows what comes', async ({
  ann,
  bob,
}) => {
  const { relay, relayUrl, asked } = await startRelay();
  const other = await startRelay();
  const groups = ['one', 'two'];
  await bob.enterCircle(relayUrl);
  await ann.enterCircle(relayUrl);
  const caughtUp = vi.fn();
  const { heard, followed } = follow(ann, groups, { caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalledTimes(1));
  expect(missed(asked)).toEqual(['one,two since 0']);

  vi.useFakeTimers({ toFake: ['Date'], now: (minuteNow() + 10 * HOUR) * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const mark = minuteNow();
  await write(bob, 'one', 'News');
  await eventually(() => expect(heard).toEqual(['News']));
  groups.push('three');
  asked.length = 0;
  for (const _invitation of [1, 2, 3]) followed.renew();
  await eventually(() => expect(caughtUp).toHaveBeenCalledTimes(2));
  expect(missed(asked)).toEqual([`one,two since ${mark - HOUR}`, 'three since 0']);

  asked.length = 0;
  relay.drop();
  await eventually(() => expect(missed(asked)).toEqual([`one,two,three since ${mark - HOUR}`]));
  await ann.core.circle.connect.connect(other.relayUrl, RelayKind.circleRelay);
  await eventually(() => expect(missed(other.asked)).toEqual(['one,two,three since 0']));

  await ann.enterCircle(relayUrl);
  asked.length = 0;
  follow(ann, groups);
  await eventually(() => expect(missed(asked)).toEqual([`one,two,three since ${mark - DAY}`]));
});

test('nothing is missed by a device that sleeps over a message from the future', async ({
  ann,
  bob,
}) => {
  const { relay, relayUrl, asked } = await startRelay();
  await bob.enterCircle(relayUrl);
  await ann.enterCircle(relayUrl);
  const { promise: sleep, resolve: wakeUp } = withResolvers();
  const handle = vi.fn(() => sleep);
  const caughtUp = vi.fn();
  follow(ann, ['one'], { handle, caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalled());
  const before = minuteNow();
  await write(bob, 'one', 'Hello', before + 100 * DAY);
  await eventually(() => expect(handle).toHaveBeenCalled());

  vi.useFakeTimers({ toFake: ['Date'], now: (before + 10 * DAY) * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  wakeUp();
  asked.length = 0;
  relay.drop();
  await eventually(() => expect(asked).not.toEqual([]));
  const [{ since = 0 } = {}] = asked;
  expect(since).toBeLessThan(before);
});

test('what a slow clock has dated back is not passed over for good', async ({ ann, bob }) => {
  const { relay, relayUrl } = await startRelay();
  await bob.enterCircle(relayUrl);
  await ann.enterCircle(relayUrl);
  const caughtUp = vi.fn();
  const { heard } = follow(ann, ['one', 'two'], { caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalledTimes(1));
  await write(bob, 'one', 'Hello');
  await eventually(() => expect(heard).toEqual(['Hello']));

  const { connect } = ann.core.circle;
  connect.closeConnect(relayUrl);
  await write(bob, 'two', 'Good morning', currentUnixTimestampSeconds() - 3 * HOUR);
  await connect.connect(relayUrl, RelayKind.circleRelay);
  await eventually(() => expect(caughtUp).toHaveBeenCalledTimes(2));

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * DAY * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  await write(bob, 'one', 'News');
  await eventually(() => expect(heard).toEqual(['Hello', 'News']));
  relay.drop();
  await eventually(() => expect(heard).toEqual(['Hello', 'News', 'Good morning']));
});

test('an event that fails holds up no other, and comes again', async ({ ann, bob }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const { relayUrl, asked } = await startRelay();
  await bob.enterCircle(relayUrl);
  const yesterday = currentUnixTimestampSeconds() - 2 * DAY;
  const texts = ['First', 'Unreadable', 'Fails', 'Last'];
  for (const [i, text] of texts.entries()) await write(bob, 'one', text, yesterday + i);
  await write(bob, 'two', 'Hello');

  await ann.enterCircle(relayUrl);
  const handle = async ({ content }: Event) => {
    if (content === 'Unreadable') throw new Unreadable('Not for us');
    if (content === 'Fails') throw new Error('The signer does not answer');
  };
  const caughtUp = vi.fn();
  const { heard } = follow(ann, ['one', 'two'], { handle, caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalled());
  expect(heard.sort()).toEqual(['First', 'Hello', 'Last']);

  await ann.enterCircle(relayUrl);
  asked.length = 0;
  const again = follow(ann, ['one', 'two']);
  await eventually(() => expect(again.heard).toEqual(['Fails']));
  const before = yesterday + 2;
  expect(missed(asked)).toContain(`one since ${before - (before % 60) - DAY}`);
});

test('only messages of the same chat wait for each other, and a slow clock holds up none', async ({
  ann,
  bob,
}) => {
  const { promise: decision, resolve: decide } = withResolvers();
  const heard: string[] = [];
  const handle = async ({ content }: Event) => {
    heard.push(content);
    if (content === 'Hesitates') await decision;
  };
  const caughtUp = vi.fn();
  follow(ann, ['one', 'two'], { handle, caughtUp });
  await eventually(() => expect(caughtUp).toHaveBeenCalled());
  await write(bob, 'one', 'Hesitates');
  await write(bob, 'one', 'Waits');
  await write(bob, 'two', 'Does not', currentUnixTimestampSeconds() - 3 * DAY);
  await eventually(() => expect(heard).toEqual(['Hesitates', 'Does not']));
  decide();
  await eventually(() => expect(heard.at(-1)).toBe('Waits'));
});

test('a relay that never says that it has given all is asked again, and its events are not kept back', async ({
  ann,
}) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const event = Event.toJson(
    await Event.from({ kind: GROUP_EVENT, tags: [['h', 'one']], content: 'Hi' }, ann.signer),
  );
  const relay = await ScriptedRelay.start((say, type, id, filter) => {
    if (type === 'REQ' && filter.kinds?.[0] === GROUP_EVENT && filter.limit !== 0)
      say('EVENT', id, event);
    if (type === 'PING') say('PONG', id);
  });
  await ann.enterCircle(relay.url);
  const { heard } = follow(ann, ['one']);
  const questions = () => relay.heard.filter((frame) => JSON.stringify(frame).includes('[445]'));
  const { seenEventIds } = ann.core.circle.eventCache;
  await eventually(() => expect(seenEventIds.has(event.id)).toBe(true));
  expect(questions()).toHaveLength(2);
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(15_000);
  await eventually(() => expect(heard).toEqual(['Hi']));
  vi.advanceTimersByTime(30_000);
  // On a busy machine the connection may be lost meanwhile, and then it is asked once more.
  await eventually(() => expect(questions().length).toBeGreaterThan(3));
});

test('whatever happens to the connections, each message arrives once', async ({ ann, bob }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const { relay, relayUrl } = await startRelay();
  await bob.enterCircle(relayUrl);
  await ann.enterCircle(relayUrl);
  const heard: string[] = [];
  let attempts = 0;
  const handle = async () => {
    if (++attempts % 10 === 0) throw new Error('The signer does not answer');
  };
  let { followed } = follow(ann, ['one'], { handle, heard });
  const start = currentUnixTimestampSeconds() - 1000;
  const texts = Array.from({ length: 80 }, (_, i) => `Message ${i}`);
  for (const [i, text] of texts.entries()) {
    if (i === 20) ann.core.circle.connect.resetConnection();
    if (i === 30) followed.renew();
    if (i === 40) relay.drop();
    if (i === 60) {
      await ann.enterCircle(relayUrl);
      followed = follow(ann, ['one'], { handle, heard }).followed;
    }
    await write(bob, 'one', text, start + i);
  }
  const hasAll = () => {
    followed.renew();
    expect(heard.toSorted()).toEqual(texts.toSorted());
  };
  await vi.waitFor(hasAll, { timeout: 25_000, interval: 300 });
});
