import { expect } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import { Unreadable } from '../../../nostr/Unreadable.ts';
import { put } from '../database/recordType.ts';
import { EventDBISAR, eventReceiveStatus } from './EventDBISAR.ts';

const MESSAGE = 9;
const PROFILE = 0;

test('what was handled is known for days, and whatever failed may come again', async ({
  ann,
  peers,
}) => {
  const newEvent = (kind = MESSAGE) =>
    Event.from({ kind, content: crypto.randomUUID() }, ann.signer);
  const [handled, unreadable, failed, underWay, outer, inner] = (await Promise.all(
    Array.from({ length: 6 }, () => newEvent()),
  )) as [Event, Event, Event, Event, Event, Event];
  const profile = await newEvent(PROFILE);
  const { eventCache } = ann.core.circle;
  const fail = () => Promise.reject(new Error('The signer does not answer'));

  await eventCache.handleOnce(handled, 'wss://one', () => {});
  await eventCache.handleOnce(handled, 'wss://two', () => expect.fail('a second time'));
  await eventCache.handleOnce(profile, '', () => {});
  await eventCache.handleOnce(unreadable, '', () => Promise.reject(new Unreadable('No')));
  await expect(eventCache.handleOnce(failed, '', fail)).rejects.toThrow('The signer');
  const nested = eventCache.handleOnce(outer, '', () => eventCache.handleOnce(inner, '', fail));
  await expect(nested).rejects.toThrow('The signer');
  eventCache.handleOnce(underWay, '', () => new Promise(() => {}));
  const known = [handled, unreadable].map(({ id }) => id).sort();
  expect([...eventCache.seenEventIds].sort()).toEqual([...known, underWay.id].sort());

  await ann.enterCircle(peers.relayUrl);
  const { database, eventCache: loaded } = ann.core.circle;
  expect([...loaded.seenEventIds].sort()).toEqual(known);
  const [record] = await database.find(EventDBISAR, 'WHERE eventId = ?', [handled.id]);
  expect(eventReceiveStatus(record as EventDBISAR)).toEqual([
    { relay: 'wss://one', status: true, message: '' },
  ]);
});

test('records that are over are removed', async ({ ann, peers }) => {
  const now = currentUnixTimestampSeconds();
  const { database } = ann.core.circle;
  for (const [eventId, expiration] of [
    ['old', now - 1],
    ['new', now + 60],
    ['kept', 0],
    ['without', undefined],
  ] as const) {
    database.saveToDB(EventDBISAR, { eventId, expiration });
  }
  await ann.enterCircle(peers.relayUrl);
  expect([...ann.core.circle.eventCache.seenEventIds]).toEqual(['new', 'kept', 'without']);
  expect(await ann.core.circle.database.find(EventDBISAR)).toHaveLength(3);
});

test('of too many events only the last are known at the next start', async ({ ann, peers }) => {
  const { database } = ann.core.circle;
  const events = Array.from({ length: 50_010 }, (_, i) => ({ eventId: `event ${i}` }));
  await database.write(put(EventDBISAR, ...events));
  await ann.enterCircle(peers.relayUrl);
  const { seenEventIds } = ann.core.circle.eventCache;
  expect(seenEventIds.size).toBe(50_000);
  expect([seenEventIds.has('event 9'), seenEventIds.has('event 10')]).toEqual([false, true]);
});

test.for([undefined, '', 'null', '[', '{}', '[{"relay":"wss://one"}]'])(
  'a receive status of %j is none',
  (eventReceiveStatusJson) => {
    expect(eventReceiveStatus({ eventId: '', eventReceiveStatusJson })).toEqual([]);
  },
);
