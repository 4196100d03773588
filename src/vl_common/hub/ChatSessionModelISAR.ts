import {
  ChatType,
  isOfTwo,
  type MessageDBISAR,
} from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { otherPubkey } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import {
  newRecord,
  type RecordWith,
  recordType,
} from '../../chatcore/common/database/recordType.ts';

/** A conversation as the list of chats shows it. Times are in milliseconds. */
export const ChatSessionModelISAR = recordType(
  'ChatSessionModelISAR',
  'chatId',
  {
    /** The group's id, or the other one's public key. */
    chatId: 'text',
    chatName: 'text?',
    /** Of the message that the row was made for. */
    sender: 'text',
    /** The other one, where there is only one. */
    receiver: 'text',
    groupId: 'text?',
    /** What is shown of the newest message. */
    content: 'text?',
    /** Whether people have written that. Otherwise it is the app's own (`keptText`), or from an older version. */
    isWritten: 'truth?',
    /** A `MessageType`, and who sent it. Rows of older versions have neither. */
    contentType: 'text?',
    contentSender: 'text?',
    /** A `MessageStatus`: whether it has been sent. */
    contentStatus: 'integer?',
    unreadCount: 'integer',
    /** Of the message that is shown; 0 where there has been none. */
    createTime: 'integer',
    lastActivityTime: 'integer',
    /** A `ChatType`. */
    chatType: 'integer',
    isSingleChat: 'truth',
    avatar: 'text?',
    /** Pinned. */
    alwaysTop: 'truth',
    isArchived: 'truth',
    /** What the user has typed and not sent, and the message that it answers. */
    draft: 'text?',
    replyMessageId: 'text?',
    isMentioned: 'truth',
    /** Messages with something that the user has not seen yet. */
    reactionMessageIds: 'texts',
    mentionMessageIds: 'texts',
  },
  { indexes: [['isArchived', 'alwaysTop', 'lastActivityTime']] },
);
export type ChatSessionModelISAR = RecordWith<typeof ChatSessionModelISAR.fields>;

type NewSession = Partial<ChatSessionModelISAR> & Pick<ChatSessionModelISAR, 'chatId' | 'chatType'>;

const newSession = (values: NewSession): ChatSessionModelISAR =>
  newRecord(ChatSessionModelISAR, { lastActivityTime: values.createTime ?? 0, ...values });

/** For a conversation that has no row yet. */
export function getDefaultSession(
  chatType: ChatType,
  chatId: string,
  sender: string,
): ChatSessionModelISAR {
  const receiver = isOfTwo(chatType) ? chatId : '';
  return newSession({ chatType, chatId, sender, receiver });
}

/** For a group that the user has just made. */
export function sessionOfGroup(group: GroupDBISAR, me: string): ChatSessionModelISAR {
  const { privateGroupId, name, picture, updateTime, isDirectMessage } = group;
  return newSession({
    chatId: privateGroupId,
    groupId: privateGroupId,
    chatName: name,
    avatar: picture,
    sender: me,
    receiver: isDirectMessage ? otherPubkey(group, me) : '',
    chatType: ChatType.privateGroup,
    createTime: updateTime * 1000,
    isSingleChat: isDirectMessage,
  });
}

/** `other` is the other one of two where the message does not tell, as in a group. */
export function sessionOfMessage(
  message: MessageDBISAR,
  other: string | undefined,
  me: string,
): ChatSessionModelISAR {
  const { sender, receiver, groupId, content, createTime, chatType } = message;
  if (chatType === undefined) throw new Error('The message belongs to no kind of conversation');
  return newSession({
    chatId: chatIdOf(message, me),
    sender,
    receiver: other ?? receiver,
    groupId,
    content,
    createTime: createTime * 1000,
    chatType: chatType as ChatType,
    isSingleChat: other !== undefined || isOfTwo(chatType),
  });
}

/** The conversation that a message belongs to. */
export function chatIdOf(
  { groupId, sender, receiver }: Pick<MessageDBISAR, 'groupId' | 'sender' | 'receiver'>,
  me: string,
): string {
  if (groupId) return groupId;
  return sender === me && receiver ? receiver : sender;
}

/** Notes to oneself. */
export function isSelfChat({ sender, receiver }: ChatSessionModelISAR, me: string): boolean {
  return sender === me && receiver === me;
}

export function getOtherPubkey({ sender, receiver }: ChatSessionModelISAR, me: string): string {
  return sender === me ? receiver : sender;
}
