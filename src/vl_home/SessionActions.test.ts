import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { appOf } from '../../tests/clients/openChat.ts';
import { chatModule } from '../../tests/support/chatModule.ts';
import { GLOBAL } from '../chatcore/chat/mesh/globalChat.ts';
import { ChatType } from '../chatcore/chat/messages/MessageDBISAR.ts';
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
