import { EDMessage } from '../../../nostr/codecs/chats/EDMessage.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { ChatType, type MessageDBISAR, messageFromEvent } from './MessageDBISAR.ts';
import { mimeTypeToTpyeString, typeOfReceived } from './MessageType.ts';
import { decodeContent } from './messageContent.ts';

/** Returns the message that somebody has written to the user. Returns nothing for events of other kinds. */
export async function fromPrivateMessage(
  event: Event,
  signer: Signer,
): Promise<MessageDBISAR | undefined> {
  const decoded =
    EDMessage.fromInnerEvent(event, signer.publicKey) ??
    (await EDMessage.fromEncrypted(event, signer));
  if (!decoded) return undefined;
  const { receiver, content, replyId, groupId = '', mimeType, secret, nonce, algorithm } = decoded;
  const message = {
    ...messageFromEvent(event),
    receiver,
    groupId,
    content,
    replyId,
    chatType: groupId ? ChatType.privateGroup : ChatType.private,
    expiration: Nip40.getExpiration(event),
    decryptSecret: secret,
    decryptNonce: nonce,
    decryptAlgo: algorithm,
    ...decodeContent(content),
  };
  const type = mimeType ? mimeTypeToTpyeString(mimeType) : typeOfReceived(message.type);
  return { ...message, type };
}
