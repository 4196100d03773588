import { Event } from '../../../nostr/Event.ts';
import { believableTime } from '../../common/believableTime.ts';
import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';
import { MessageType } from './MessageType.ts';

/** The kinds of conversations. What differs between them stands in `chatKinds.ts`. */
export const ChatType = {
  private: 0,
  privateGroup: 1,
  channel: 2,
  secretChat: 3,
  relayGroup: 4,
  /** Everybody nearby. */
  meshChannel: 5,
  meshPrivate: 6,
} as const;
export type ChatType = (typeof ChatType)[keyof typeof ChatType];

/** With one other person, and no group around the two: the chat has that person's id. */
export function isOfTwo(chatType: number): boolean {
  return chatType === ChatType.private || chatType === ChatType.meshPrivate;
}

export const MessageStatus = {
  sending: 0,
  /** For what has been received, too. */
  sent: 1,
  failed: 2,
} as const;
export type MessageStatus = (typeof MessageStatus)[keyof typeof MessageStatus];

/** A message of any conversation. Times are in seconds. */
export const MessageDBISAR = recordType(
  'MessageDBISAR',
  'messageId',
  {
    /** Of the event that its author wrote, not of the one around it. */
    messageId: 'text',
    sender: 'text',
    /** Empty in a group. */
    receiver: 'text',
    /** Empty between two people. */
    groupId: 'text',
    kind: 'integer',
    /** The event's tags, in JSON. */
    tags: 'text',
    /** As the event carried it. */
    content: 'text',
    createTime: 'integer',
    read: 'truth',
    /** The message that this one answers. */
    replyId: 'text',
    /** What people see: a text, or the link to a file. */
    decryptContent: 'text',
    /** A `MessageType`. */
    type: 'text',
    /** A `MessageStatus`. */
    status: 'integer',
    /** The whole event, in JSON. */
    plaintEvent: 'text',
    /** A `ChatType`. */
    chatType: 'integer?',
    /** What a notice is about, such as "invite". */
    subType: 'text?',
    /** A look at the page behind a link, in JSON. */
    previewData: 'text?',
    /** When the message disappears from the screen. It stays on the disk. */
    expiration: 'integer?',
    /** How to read an encrypted file. */
    decryptSecret: 'text?',
    decryptNonce: 'text?',
    decryptAlgo: 'text?',
    /** The length of a voice, since it was opened on this device. */
    seconds: 'real?',
    reactionEventIds: 'texts',
    /** The paid invoices: each names a zap. */
    zapEventIds: 'texts',
    /** Of the event that carried it to the group. Only the user's own messages and notices of changes have one. */
    groupEventId: 'text?',
    /** The people for whom the user has written it, until a relay has answered. As long, it is sent by itself. */
    writtenFor: 'texts?',
    /** What the relay has answered, in JSON, and why the message was not sent: the name of a failure. */
    sendOkEvent: 'text?',
  },
  {
    indexes: [['groupId', 'createTime'], ['sender', 'receiver', 'createTime'], ['groupEventId']],
  },
);
export type MessageDBISAR = RecordWith<typeof MessageDBISAR.fields>;

/** A received text, unless `values` say otherwise. */
export function newMessage(
  values: Partial<MessageDBISAR> & Pick<MessageDBISAR, 'messageId'>,
): MessageDBISAR {
  const type = MessageType.text;
  return newRecord(MessageDBISAR, { type, status: MessageStatus.sent, ...values });
}

/** What a message keeps of its event. */
export function messageFromEvent(event: Event): MessageDBISAR {
  const { id, pubkey, kind, tags, content, createdAt } = event;
  return newMessage({
    messageId: id,
    sender: pubkey,
    kind,
    tags: JSON.stringify(tags),
    content,
    createTime: believableTime(createdAt),
    plaintEvent: JSON.stringify(Event.toJson(event)),
  });
}
