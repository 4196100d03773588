import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { ScriptedRelay } from '../../../tests/support/ScriptedRelay.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';

test('the relays of the own lists are connected, and given up with them', async ({ ann }) => {
  const { account, circle } = ann.core;
  const [first, second] = [await ScriptedRelay.start(), await ScriptedRelay.start()];
  const open = () => circle.connect.relays(['inbox', 'dm']).sort();
  await account.syncMe({ outboxRelayList: [first.url], dmRelayList: [first.url, second.url] });
  await vi.waitFor(() => expect(open()).toEqual([first.url, second.url].sort()), 10_000);
  await account.syncMe({ outboxRelayList: [], dmRelayList: [second.url] });
  expect(open()).toEqual([second.url]);
});

test('a wrong clock hides no requests', async ({ ann, peers }) => {
  const { relayUrl } = peers;
  const { relays } = ann.core;
  const now = currentUnixTimestampSeconds();
  relays.setFriendRequestUntil(now - 100, relayUrl);
  relays.setFriendRequestUntil(now - 200, relayUrl);
  expect(relays.getFriendRequestUntil(relayUrl)).toBe(now - 100);
  relays.setFriendRequestUntil(now + 1000, relayUrl);
  relays.syncRelaysToDB(relayUrl);

  await ann.enterCircle(relayUrl);
  expect(ann.core.relays.getFriendRequestUntil(relayUrl)).toBeGreaterThanOrEqual(now);
  vi.useFakeTimers({ now: (now - 50) * 1000, toFake: ['Date'] });
  expect(ann.core.relays.getFriendRequestUntil(relayUrl)).toBe(now - 50);
  vi.useRealTimers();
});
