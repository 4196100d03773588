import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { startGroup } from '../../tests/clients/groups.ts';
import { appOf, keepChats } from '../../tests/clients/openChat.ts';
import { chatModule } from '../../tests/support/chatModule.ts';
import { GLOBAL } from '../chatcore/chat/mesh/globalChat.ts';
import { ChatType } from '../chatcore/chat/messages/MessageDBISAR.ts';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { KnPicker } from '../vl_common/component/overlay/KnPicker.tsx';
import { getDefaultSession } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../vl_common/hub/chatKinds.ts';
import { SessionActions } from './SessionActions.ts';

test('a chat opens once, however often people tap while its page is loaded', async ({ ann }) => {
  const app = appOf(ann);
  let close = () => {};
  const ChatMessagePage = vi.fn(() => new Promise<void>((resolve) => (close = resolve)));
  await app.modules.registerFeatureModule('vl_chat', chatModule({ ChatMessagePage }));
  const actions = new SessionActions(app, ann.core);
  const chat = getDefaultSession(ChatType.private, 'b0'.repeat(32), ann.signer.publicKey);
  const opened = actions.open(chat);
  await actions.open(chat);
  expect(ChatMessagePage).toHaveBeenCalledOnce();
  close();
  await opened;
  void actions.open(chat);
  expect(ChatMessagePage).toHaveBeenCalledTimes(2);
});

test('the chat with everybody nearby can be muted, and stays so', async ({ ann }) => {
  const crowd = getDefaultSession(ChatType.meshChannel, GLOBAL, ann.signer.publicKey);
  new SessionActions(appOf(ann), ann.core).toggleMute(crowd);
  await ann.restartApp();
  expect(kindOf(crowd).muterOf(crowd, ann.core).value.mute).toBe(true);
});

test('whoever deletes their notes is not asked whether to delete themselves', async ({ ann }) => {
  const app = appOf(ann);
  const me = ann.signer.publicKey;
  vi.spyOn(app.localized, 'text').mockImplementation((key, words = {}) =>
    [key, ...Object.values(words)].join(' '),
  );
  vi.spyOn(KnPicker, 'show').mockResolvedValueOnce('selfChatDelete');
  const question = vi.spyOn(KnAlertDialog, 'confirm').mockResolvedValueOnce(false);
  await new SessionActions(app, ann.core).delete(getDefaultSession(ChatType.private, me, me));
  expect(question.mock.lastCall?.[1].title).toContain('file_transfer_assistant');
});

test('whoever deletes a chat with somebody keeps no empty one with the same name', async ({
  ann,
  bob,
  cid,
}) => {
  keepChats(ann);
  const { privateGroupId: deleted } = await startGroup(ann, [bob]);
  await startGroup(bob, [ann]);
  const other = await startGroup(ann, [cid]);
  const list = () => ann.client.hub.sessions?.sessions.value ?? [];
  await vi.waitFor(() => expect(list()).toHaveLength(3));
  const row = list().find(({ chatId }) => chatId === deleted);
  if (!row) throw new Error('The chat has no row');
  vi.spyOn(KnPicker, 'show').mockResolvedValueOnce('singleDeleteForMe');
  vi.spyOn(KnAlertDialog, 'show').mockResolvedValueOnce(true);
  await new SessionActions(appOf(ann), ann.core).delete(row);
  const ids = () => list().map(({ chatId }) => chatId);
  await expect.poll(ids).toEqual([other.privateGroupId]);
});
