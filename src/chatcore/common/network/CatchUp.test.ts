import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { Event } from '../../../nostr/Event.ts';
import { RelayKind } from './RelayKind.ts';

test('what was missed comes first, then what comes', async ({ ann, bob, peers }) => {
  const { connect } = ann.core.circle;
  await connect.connectRelays([peers.relayUrl], RelayKind.circleRelay);
  for (let i = 0; i < 3; i++) {
    await connect.sendEvent(
      await Event.from({ kind: 445, tags: [['h', 'g']], content: `${i}` }, ann.signer),
    );
  }
  const got: string[] = [];
  bob.core.circle.catchUp.follow({
    kind: 445,
    by: '#h',
    sources: () => ['g'],
    relayKinds: [RelayKind.circleRelay],
    overlap: { entering: 86400, returning: 3600 },
    turnOf: () => 'g',
    async receive({ content }) {
      got.push(content);
    },
    caughtUp: () => got.push('all'),
  });
  await bob.core.circle.connect.connectRelays([peers.relayUrl], RelayKind.circleRelay);
  await vi.waitFor(() => expect(got).toHaveLength(4));
  await connect.sendEvent(
    await Event.from({ kind: 445, tags: [['h', 'g']], content: `live` }, ann.signer),
  );
  await vi.waitFor(() => expect(got).toHaveLength(5));
  expect(got.slice(3)).toEqual(['all', 'live']);
});
