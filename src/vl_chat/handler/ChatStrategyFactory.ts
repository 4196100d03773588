import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type {
  HeldMessage,
  OutgoingMessage,
  SendOptions,
} from '../../chatcore/chat/messages/outgoingMessage.ts';
import type { Event } from '../../nostr/Event.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import { Failure } from '../../platform/Failure.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { keyOfSession } from '../conversation/ChatTypeKey.ts';

/** How a kind of conversation sends. */
export interface ChatStrategy {
  /** Returns the signed event of a message. Fails when nothing can be written there. */
  getSendMessageEvent(message: OutgoingMessage): Promise<Event>;
  /** Stores the message, tells the hub and publishes it. */
  doSendMessageAction(
    message: OutgoingMessage,
    event: Event,
    options: SendOptions,
  ): Promise<OKEvent>;
  /** Returns the time, in seconds, for a message that is written now. No other message gets the same one. */
  nextTime(): Promise<number>;
  /** Stores a message whose file is still on its way. The message with its event replaces it later. */
  holdMessage(message: HeldMessage, options: SendOptions): Promise<void>;
}

type Place = Pick<ChatSessionModelISAR, 'chatId' | 'chatType' | 'groupId'>;

export const ChatStrategyFactory = {
  getStrategy(session: Place, core: ChatCoreManager): ChatStrategy {
    if (!core.circle.hasRelay) return meshChatStrategy(session, core);
    return session.chatType === ChatType.privateGroup
      ? groupChatStrategy(session.groupId || session.chatId, core)
      : privateChatStrategy(session.chatId, core);
  },
};

function meshChatStrategy(session: Place, { mesh }: ChatCoreManager): ChatStrategy {
  const place = keyOfSession(session);
  if (!mesh) throw new Failure('NoMeshError', 'This device reaches nobody nearby');
  return {
    getSendMessageEvent: (message) => mesh.getSendMessageEvent(message, place),
    doSendMessageAction: (message, event, options) =>
      mesh.sendMessage(message, place, event, options),
    nextTime: takeNoFiles,
    holdMessage: takeNoFiles,
  };
}

async function takeNoFiles(): Promise<never> {
  throw new Error('People nearby take nothing but texts');
}

function groupChatStrategy(privateGroupId: string, { groups }: ChatCoreManager): ChatStrategy {
  return {
    getSendMessageEvent: (message) =>
      groups.chat.getSendPrivateGroupMessageEvent({ ...message, privateGroupId }),
    doSendMessageAction: (message, event, options) =>
      groups.chat.sendPrivateGroupMessage({ ...message, privateGroupId }, event, options),
    nextTime: () => groups.chat.nextTime(privateGroupId),
    holdMessage: (message, options) => groups.chat.holdMessage(privateGroupId, message, options),
  };
}

function privateChatStrategy(receiver: string, { contacts }: ChatCoreManager): ChatStrategy {
  const { privateChat } = contacts;
  return {
    getSendMessageEvent: (message) => privateChat.getSendMessageEvent({ ...message, receiver }),
    doSendMessageAction: (message, event, options) =>
      privateChat.sendPrivateMessage({ ...message, receiver }, event, options),
    nextTime: () => privateChat.nextTime(receiver),
    holdMessage: (message, options) => privateChat.holdMessage(receiver, message, options),
  };
}
