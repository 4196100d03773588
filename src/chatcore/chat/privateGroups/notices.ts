import { Nip28 } from '../../../nostr/codecs/chats/Nip28.ts';
import { Event } from '../../../nostr/Event.ts';
import type { Account } from '../../account/Account.ts';
import {
  ChatType,
  type MessageDBISAR,
  MessageStatus,
  messageFromEvent,
} from '../messages/MessageDBISAR.ts';
import { MessageType } from '../messages/MessageType.ts';
import { getSubContent } from '../messages/messageContent.ts';
import type { GroupDBISAR } from './GroupDBISAR.ts';

/** A line in the chat that nobody has written, and nobody else sees. Without a time it is of this moment. */
export function notice(
  { privateGroupId, groupId }: Pick<GroupDBISAR, 'privateGroupId' | 'groupId'>,
  text: string,
  me: string,
  createdAt?: number,
): MessageDBISAR {
  const subContent = getSubContent(MessageType.system, text);
  const draft = Nip28.draftChannelMessage({ channelId: groupId, content: text, subContent });
  return {
    ...messageFromEvent(Event.unsigned({ ...draft, createdAt }, me)),
    groupId: privateGroupId,
    decryptContent: text,
    type: MessageType.system,
    status: MessageStatus.sending,
    chatType: ChatType.privateGroup,
    subType: '',
  };
}

/** "Ann, Bob". */
export async function namesOf(pubKeys: readonly string[], account: Account): Promise<string> {
  const users = await account.getUserInfos([...pubKeys]);
  return pubKeys.map((pubKey) => users.get(pubKey)?.name ?? pubKey).join(', ');
}
