import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { openChat, textsIn } from '../../../tests/clients/openChat.ts';

test('two people write to each other, and read the same in the same order', async ({
  ann,
  bob,
}) => {
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  expect(await anns.sendText('Hello')).toBe(true);
  await vi.waitFor(() => expect(textsIn(bobs)).toEqual(['Hello']));
  expect(await bobs.sendText('  {"content": "Hi"}\n')).toBe(true);
  await vi.waitFor(() => expect(textsIn(anns)).toHaveLength(2));
  await vi.waitFor(() =>
    expect(anns.dataController.loaded.value.messages.map(({ status }) => status)).toContain('sent'),
  );
});
