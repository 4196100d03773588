import type { EncryptedFile } from '../../../nostr/codecs/chats/Nip17.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { Write } from '../../../platform/SqlStore.ts';
import {
  type MessageDBISAR,
  MessageStatus,
  messageFromEvent,
  newMessage,
} from './MessageDBISAR.ts';
import { type MessageType, mimeTypeToTpyeString } from './MessageType.ts';
import { applyDecodedContentToMessage } from './messageContent.ts';

const fileTypes: string[] = ['image', 'video', 'audio', 'file'];
/** What events say of a file: the same for all of a kind, so that they tell no more about it. */
const mimeTypes: Record<string, string> = {
  encryptedImage: 'image/png',
  encryptedAudio: 'audio/mp4',
  encryptedVideo: 'video/mp4',
};

/** What somebody writes, wherever it goes to. */
export interface OutgoingMessage {
  type: MessageType;
  content: string;
  /** What other clients show instead. */
  contentOverride?: string;
  replyId?: string;
  encryptedFile?: EncryptedFile;
  /** When it was written, in seconds, if that was not now. */
  createdAt?: number;
}

/** A message that has no event yet, since its file is still on its way. */
export interface HeldMessage extends Pick<OutgoingMessage, 'type' | 'content'> {
  createdAt: number;
  /** Those who could read the chat when it was written, if that was before now. */
  writtenFor?: readonly string[] | undefined;
}

export interface SendOptions {
  /** A note to oneself: it is stored, and goes nowhere. */
  isLocal?: boolean;
  /** The stored message that this one takes the place of. */
  replaceMessageId?: string;
  /** What reaches the disk together with the message. */
  alongside?: () => Write[];
  /** Is called once the message is on the disk, long before a relay answers. */
  onStored?: () => void;
}

/** Returns how others open the file of a message. Returns nothing for a file that is not locked. */
export function encryptedFileOf({
  type,
  decryptSecret: key,
  decryptNonce: nonce = '',
}: Pick<MessageDBISAR, 'type' | 'decryptSecret' | 'decryptNonce'>): EncryptedFile | undefined {
  return key ? { mimeType: mimeTypes[type] ?? '', algorithm: 'aes-gcm', key, nonce } : undefined;
}

/** Returns the record of a message without an event. Until there is one, it has an id of its own. */
export function recordHeld(
  { type, content, createdAt, writtenFor }: HeldMessage,
  place: Partial<MessageDBISAR>,
): MessageDBISAR {
  const messageId = crypto.randomUUID();
  const words = { type, content, decryptContent: content };
  return newMessage({ messageId, createTime: createdAt, writtenFor, ...words, ...place });
}

/** Returns the record of a message on its way. `event` carries it, `place` says into which conversation. */
export function recordOutgoing(
  { type, content, replyId = '', encryptedFile }: OutgoingMessage,
  event: Event,
  place: Partial<MessageDBISAR>,
): MessageDBISAR {
  const message = {
    ...messageFromEvent(event),
    replyId,
    status: MessageStatus.sending,
    expiration: Nip40.getExpiration(event),
    ...place,
  };
  const decoded = applyDecodedContentToMessage(message, type, content);
  if (!encryptedFile) return decoded;
  const { mimeType, key, nonce, algorithm } = encryptedFile;
  return {
    ...decoded,
    type: fileTypes.includes(decoded.type) ? mimeTypeToTpyeString(mimeType) : decoded.type,
    decryptSecret: key,
    decryptNonce: nonce,
    decryptAlgo: algorithm,
  };
}
