import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { Failure } from '../../platform/Failure.ts';
import type { ChatCard } from '../../vl_common/FeatureModules.ts';
import { sessionOfGroup } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { templateMetaData } from '../message/customMessage.ts';
import { sendMessage } from './sendMessage.ts';

/** Sends a card into a chat, or to somebody with whom the user has one. Fails where there is none. */
export async function sendTemplateMessage(app: VLApp, to: string, card: ChatCard): Promise<void> {
  const core = coreOf(app);
  const session = (await findSession(app, to)) ?? (await findSessionWith(to, core));
  if (!session) throw new Failure('NotInGroupError', 'There is no chat with them');
  await sendMessage({ type: MessageType.template, content: templateMetaData(card) }, session, core);
}

/** Sends a notice, which others read as a text of the user's. Does nothing where there is no such chat. */
export async function sendSystemMessage(app: VLApp, chatId: string, text: string): Promise<void> {
  const session = await findSession(app, chatId);
  if (session) await sendMessage({ type: MessageType.system, content: text }, session, coreOf(app));
}

function coreOf({ client }: VLApp): ChatCoreManager {
  const { core } = client.login.state.value;
  if (!core) throw new Error('The circle has been left');
  return core;
}

async function findSession({ client }: VLApp, chatId: string) {
  return client.hub.sessions?.getSessionModel(chatId);
}

async function findSessionWith(pubKey: string, { account, groups }: ChatCoreManager) {
  const group = await groups.chatsOfTwo.find(pubKey);
  return group && sessionOfGroup(group, account.currentPubKey);
}
