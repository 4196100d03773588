import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { ScriptedRelay } from '../../../tests/support/ScriptedRelay.ts';

test('the relays of the own lists are connected, and given up with them', async ({ ann }) => {
  const { account, circle } = ann.core;
  const [first, second] = [await ScriptedRelay.start(), await ScriptedRelay.start()];
  const open = () => circle.connect.relays(['inbox', 'dm']).sort();
  await account.syncMe({ outboxRelayList: [first.url], dmRelayList: [first.url, second.url] });
  await vi.waitFor(() => expect(open()).toEqual([first.url, second.url].sort()), 10_000);
  await account.syncMe({ outboxRelayList: [], dmRelayList: [second.url] });
  expect(open()).toEqual([second.url]);
});
