import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { type MessageDBISAR, MessageStatus } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import {
  type Reaction,
  type UIMessage,
  UIMessageStatus,
} from '../../vl_chat_ui/models/UIMessage.ts';
import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import { chatIdOf } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../../vl_common/hub/chatKinds.ts';
import { contentOf } from './contentOf.ts';

/** Returns what the conversation shows of a stored message. A quote shows no quote of its own. */
export async function toChatUIMessage(
  message: MessageDBISAR,
  core: ChatCoreManager,
  isQuote = false,
): Promise<UIMessage> {
  const { messageId, sender, createTime, replyId, plaintEvent, expiration, chatType } = message;
  const { account } = core;
  const content = contentOf(message);
  const roomId = chatIdOf(message, account.currentPubKey);
  const isMe = sender === account.currentPubKey;
  const isStranger = chatType !== undefined && kindOf({ chatType }).isPublic;
  const [reactions, repliedMessage] = await Promise.all([
    getReactions(message, core),
    isQuote || !replyId ? undefined : findQuote(replyId, roomId, core),
    account.getUserInfo(sender),
  ]);
  return {
    id: messageId,
    remoteId: messageId,
    author: { ...toUser(sender, core), isStranger },
    createdAt: createTime * 1000,
    status: getStatus(message, isMe),
    // Photos and films show by themselves how far their file has got.
    showsProgress: !plaintEvent && 'viewWithoutBubble' in content && content.viewWithoutBubble,
    isMe,
    roomId,
    repliedMessageId: replyId || undefined,
    repliedMessage,
    sourceKey: plaintEvent,
    expiration,
    reactions,
    ...content,
  };
}

export function toUser(id: string, { account }: ChatCoreManager): UIUser {
  return { id, profileRecord: account.getUserNotifier(id) };
}

function getStatus({ status }: MessageDBISAR, isMe: boolean): UIMessageStatus {
  if (status === MessageStatus.failed) return UIMessageStatus.error;
  if (!isMe) return UIMessageStatus.delivered;
  return status === MessageStatus.sending ? UIMessageStatus.sending : UIMessageStatus.sent;
}

/** Returns the answered message, unless it belongs to another conversation. */
async function findQuote(
  id: string,
  roomId: string,
  core: ChatCoreManager,
): Promise<UIMessage | undefined> {
  const message = await core.messages.loadMessageDBFromDB(id);
  const quote = message && (await toChatUIMessage(message, core, true));
  return quote?.roomId === roomId ? quote : undefined;
}

async function getReactions(
  { reactionEventIds }: MessageDBISAR,
  { notes }: ChatCoreManager,
): Promise<Reaction[]> {
  if (!reactionEventIds.length) return [];
  const authorsOf = new Map<string, Set<string>>();
  for (const { content, author } of await notes.getAll(reactionEventIds)) {
    if (content) authorsOf.set(content, (authorsOf.get(content) ?? new Set()).add(author));
  }
  return [...authorsOf].map(([content, authors]) => ({ content, authors: [...authors] }));
}
