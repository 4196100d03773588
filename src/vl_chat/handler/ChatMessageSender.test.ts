import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { openChat } from '../../../tests/clients/openChat.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { templateMetaData } from '../message/customMessage.ts';

test('what is more than a text has its bubble at once, too, and looks the same to the others', async ({
  ann,
  bob,
}) => {
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  const content = templateMetaData({ title: 'Cake', link: 'https://cake.example' });
  const card = { type: 'custom', metadata: JSON.parse(content), viewWithoutBubble: true };
  const sending = anns.sender.sendMessage({ type: MessageType.template, content });
  expect(anns.dataController.loaded.value.messages[0]).toMatchObject(card);
  expect(await sending).toBe(true);
  await vi.waitFor(() => expect(bobs.dataController.loaded.value.messages[0]).toMatchObject(card));
});
