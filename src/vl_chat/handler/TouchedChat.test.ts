import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { say, startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, openChat, textsIn } from '../../../tests/clients/openChat.ts';
import { sessionOfGroup } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { touchedChatIn } from './TouchedChat.ts';

test('a chat begins with the messages that a touch has asked for, and with all that has come since', async ({
  ann,
  bob,
}) => {
  keepChats(ann);
  const group = await startGroup(bob, [ann]);
  const other = await startGroup(bob, [ann]);
  const row = () => ann.client.hub.sessions?.getSessionModel(group.privateGroupId);
  await say(bob, group, 'One');
  await expect.poll(async () => (await row())?.unreadCount).toBe(2); // the invitation is the first

  const touched = touchedChatIn(ann.core);
  const touch = (chat = group) =>
    touched.read(sessionOfGroup(chat, ann.signer.publicKey), ann.client.hub);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }); // the next message may take longer than a tap
  touch();
  touch(other);
  touch();
  vi.useRealTimers();
  await say(bob, group, 'Two');
  await expect.poll(async () => (await row())?.unreadCount).toBe(3); // nobody has opened it yet

  const reading = vi.spyOn(ann.core.messages, 'loadMessagesFromDB');
  const chat = await openChat(ann, group);
  expect(reading).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['Two', 'One']));
  await say(bob, group, 'Three');
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['Three', 'Two', 'One']));
});
