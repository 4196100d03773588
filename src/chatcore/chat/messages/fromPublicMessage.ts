import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../nostr/Event.ts';
import { type MessageDBISAR, messageFromEvent } from './MessageDBISAR.ts';
import { typeOfReceived } from './MessageType.ts';
import { decodeContent } from './messageContent.ts';

export interface PublicChatCallBacks {
  /** A message has come, and can already be read from the database. */
  publicMessageCallBack(message: MessageDBISAR): void;
}

type Place = Pick<MessageDBISAR, 'chatType' | 'groupId' | 'replyId'>;

/** Returns a message that everybody can read on its relay. `content` may be more than other apps show of the event. */
export function fromPublicMessage(event: Event, content: string, place: Place): MessageDBISAR {
  const decoded = decodeContent(content);
  return {
    ...messageFromEvent(event),
    ...place,
    ...decoded,
    content,
    type: typeOfReceived(decoded.type),
    expiration: Nip40.getExpiration(event),
  };
}
