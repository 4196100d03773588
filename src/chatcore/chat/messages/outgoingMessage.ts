import type { EncryptedFile } from '../../../nostr/codecs/chats/Nip17.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { Write } from '../../../platform/SqlStore.ts';
import { type MessageDBISAR, MessageStatus, messageFromEvent } from './MessageDBISAR.ts';
import { type MessageType, mimeTypeToTpyeString } from './MessageType.ts';
import { applyDecodedContentToMessage } from './messageContent.ts';

const fileTypes: string[] = ['image', 'video', 'audio', 'file'];

/** What somebody writes, wherever it goes to. */
export interface OutgoingMessage {
  type: MessageType;
  content: string;
  /** What other clients show instead. */
  contentOverride?: string;
  replyId?: string;
  encryptedFile?: EncryptedFile;
}

export interface SendOptions {
  /** A note to oneself: it is stored, and goes nowhere. */
  isLocal?: boolean;
  /** The stored message that this one takes the place of. */
  replaceMessageId?: string;
  /** What reaches the disk together with the message. */
  alongside?: () => Write[];
}

/** The record of a message on its way. `event` carries it, `place` says into which conversation. */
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
