import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { OutgoingMessage, SendOptions } from '../../chatcore/chat/messages/outgoingMessage.ts';
import type { Event } from '../../nostr/Event.ts';
import { failureOf } from '../../nostr/failureOf.ts';
import { type ChatSessionModelISAR, isSelfChat } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatStrategyFactory } from './ChatStrategyFactory.ts';

interface Options extends Pick<SendOptions, 'alongside'> {
  onSigned?: (event: Event) => void;
}

/**
 * Sends a message of any kind. Resolves once it is stored: from then on it goes by itself, however long the relay takes.
 * Fails when it is nowhere.
 */
export async function sendMessage(
  message: OutgoingMessage,
  session: ChatSessionModelISAR,
  core: ChatCoreManager,
  { alongside, onSigned }: Options = {},
): Promise<void> {
  const strategy = ChatStrategyFactory.getStrategy(session, core);
  const event = await strategy.getSendMessageEvent(message);
  onSigned?.(event);
  const isLocal = isSelfChat(session, core.account.currentPubKey);
  await new Promise<void>((onStored, reject) => {
    const options = { isLocal, alongside, onStored };
    const sending = strategy.doSendMessageAction(message, event, options);
    // An answer after `onStored` changes nothing here: the bubble shows it.
    sending.then((answer) => reject(failureOf(answer)), reject);
  });
}
