import { Nip29 } from '../../../../nostr/codecs/chats/Nip29.ts';
import { Nip40 } from '../../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../../nostr/Event.ts';
import type { Signer } from '../../../../nostr/Signer.ts';
import { trace } from '../../../../nostr/trace.ts';
import { isUnreadable } from '../../../../nostr/Unreadable.ts';
import { messageOf } from '../../../../platform/messageOf.ts';
import { fromPrivateMessage } from '../../messages/fromPrivateMessage.ts';
import { ChatType, type MessageDBISAR, messageFromEvent } from '../../messages/MessageDBISAR.ts';
import { typeOfReceived } from '../../messages/MessageType.ts';
import { decodeContent } from '../../messages/messageContent.ts';

const TEXT = 9;
const FILE = 15;

/** Returns what a member has written, or nothing when the event is of another kind, unreadable or expired. */
export async function fromGroupMessage(
  event: Event,
  privateGroupId: string,
  signer: Signer,
): Promise<MessageDBISAR | undefined> {
  if (Nip40.expired(event)) {
    trace('dropped', event, 'its time is over');
    return undefined;
  }
  const place = { receiver: '', groupId: privateGroupId, chatType: ChatType.privateGroup };
  try {
    const message = await decode(event, signer);
    if (!message) return undefined;
    return { ...message, ...place, type: typeOfReceived(message.type) };
  } catch (error) {
    if (!isUnreadable(error)) throw error;
    trace('dropped', event, messageOf(error));
    return undefined;
  }
}

async function decode(event: Event, signer: Signer): Promise<MessageDBISAR | undefined> {
  if (event.kind === FILE) return fromPrivateMessage(event, signer);
  if (event.kind !== TEXT) return undefined;
  const { content, replyId = '' } = Nip29.decodeGroupMessage(event);
  const expiration = Nip40.getExpiration(event);
  return { ...messageFromEvent(event), content, replyId, expiration, ...decodeContent(content) };
}
