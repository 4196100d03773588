import { type GroupActionsType, Nip28 } from '../../../../nostr/codecs/chats/Nip28.ts';
import { Event, type EventDraft } from '../../../../nostr/Event.ts';
import {
  ChatType,
  type MessageDBISAR,
  MessageStatus,
  messageFromEvent,
} from '../../messages/MessageDBISAR.ts';
import { MessageType } from '../../messages/MessageType.ts';
import { getSubContent } from '../../messages/messageContent.ts';
import { type Notice, noticeContent } from '../../messages/noticeContent.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';

type Place = Pick<GroupDBISAR, 'privateGroupId' | 'groupId'>;

/** Returns a line of the app itself, which only this user sees. Without a time it gets the present one. */
export function notice(group: Place, told: Notice, me: string, createdAt?: number): MessageDBISAR {
  const content = noticeContent.write(told);
  const event = Event.unsigned({ ...draftNotice(group, content), createdAt }, me);
  return recordNotice(event, group, content);
}

export function draftNotice(
  { groupId }: Place,
  content: string,
  type: GroupActionsType = 'message',
): EventDraft {
  const subContent = getSubContent(MessageType.system, content);
  return Nip28.draftChannelMessage({ channelId: groupId, content, type, subContent });
}

export function recordNotice(
  event: Event,
  { privateGroupId }: Place,
  text: string,
  subType = '',
): MessageDBISAR {
  return {
    ...messageFromEvent(event),
    groupId: privateGroupId,
    decryptContent: text,
    type: MessageType.system,
    status: MessageStatus.sending,
    chatType: ChatType.privateGroup,
    subType,
  };
}
