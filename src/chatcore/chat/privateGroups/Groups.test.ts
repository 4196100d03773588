import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { say, startGroup, textsOf } from '../../../../tests/clients/groups.ts';

test('two people write to each other', async ({ ann, bob }) => {
  const chat = await startGroup(ann, bob);
  expect(await say(ann, chat, 'Hi')).toMatchObject({ status: true });
  await vi.waitFor(async () => expect(await textsOf(bob, chat)).toEqual(['Hi']));
  expect(await say(bob, chat, 'Ho')).toMatchObject({ status: true });
  await vi.waitFor(async () => expect(await textsOf(ann, chat)).toEqual(['Hi', 'Ho']));
});
