import { expect } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { Event } from '../nostr/Event.ts';
import { withResolvers } from '../platform/threads/withResolvers.ts';
import { ConfigDBISAR } from './common/config/ConfigDBISAR.ts';

test('a circle whose relay does not answer can be entered', async ({ ann }) => {
  expect(await ann.enterCircle('ws://127.0.0.1:1')).toBe(false);
  expect(await ann.core.circle.database.find(ConfigDBISAR)).toEqual([]);
});

test('whoever still works for a circle that was left gets an error', async ({ ann, peers }) => {
  const { connect, database, work } = ann.core.circle;
  const { promise: slow, resolve: finish } = withResolvers();
  const config = { d: 'a', eventId: '', time: 0, configJson: '', proxyJson: '' };
  work.start(
    'Slow work',
    slow.then(() => database.saveToDB(ConfigDBISAR, config)),
  );
  work.signal.addEventListener('abort', () => setTimeout(finish, 20));

  expect(await ann.enterCircle(peers.relayUrl)).toBe(true);
  expect(await ann.core.circle.database.find(ConfigDBISAR)).toHaveLength(1);
  expect(() => database.saveToDB(ConfigDBISAR, config)).toThrow('Too late');
  await expect(database.find(ConfigDBISAR)).rejects.toThrow('has been closed');
  const late = await Event.from({ kind: 9 }, ann.signer);
  expect(await connect.sendEvent(late)).toMatchObject({ status: false });
});
