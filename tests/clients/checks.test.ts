import { expect } from 'vitest';
import { test } from './clients.ts';

test('two clients in one process find all they need', async ({ ann, bob }) => {
  const checks = [ann, bob].flatMap(({ client }) => Object.values(client.checks));
  await Promise.all(checks.map((check) => check()));
});

test('a client says that its relay does not answer', async ({ ann, peers }) => {
  await peers.close();
  await expect(ann.client.checks.Relay()).rejects.toThrow(`Nobody answers at ${peers.relayUrl}`);
  await ann.client.checks.Database();
});
