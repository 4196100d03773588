import type { Account } from '../../chatcore/account/Account.ts';
import { type NoticeKind, noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { namePeople } from '../utils/namePeople.ts';
import { shortenName } from '../utils/shorten.ts';

const texts: Record<NoticeKind, string> = {
  selfChatStarted: 'vl_chat.self_chat_created',
  chatStarted: 'vl_chat.private_chat_created',
  groupStarted: 'vl_chat.private_group_created',
  invitedToChat: 'vl_chat.invite_private_chat',
  invitedToGroup: 'vl_chat.invite_private_group',
  joined: 'vl_chat.user_joined_group',
  left: 'vl_chat.user_left_group',
  gone: 'vl_chat.user_is_gone',
  saidGoodbye: 'vl_chat.said_goodbye',
  removed: 'vl_chat.removed_from_group',
  notInvited: 'vl_chat.user_not_invited',
  notChanged: 'vl_chat.group_not_changed',
  notDeleted: 'vl_chat.message_not_deleted',
  renamed: 'vl_chat.user_renamed_group',
  everybodyNearby: 'vl_chat.mesh_everybody_reads',
  newKeys: 'vl_chat.mesh_new_keys',
  closedPrivateGroup: 'vl_chat.group_is_closed_private',
  closedPublicGroup: 'vl_chat.group_is_closed_public',
  openPrivateGroup: 'vl_chat.group_is_open_private',
  openPublicGroup: 'vl_chat.group_is_open_public',
  deletedByAdmin: 'vl_chat.group_deleted_by_admin',
  photosNotOpened: 'vl_chat.photos_not_opened',
  filmsNotOpened: 'vl_chat.videos_not_opened',
  photosNotSent: 'vl_chat.photos_not_sent',
  filmsNotSent: 'vl_chat.videos_not_sent',
  filmsTooLarge: 'vl_chat.videos_too_large',
};
/** Where the text for one name is not right for several: many languages have another verb. */
const textsOfSeveral: Partial<Record<NoticeKind, string>> = {
  joined: 'vl_chat.users_joined_group',
  left: 'vl_chat.users_left_group',
  gone: 'vl_chat.users_are_gone',
};

type People = Pick<Account, 'getUserNotifier'>;

/** Returns a stored notice in the user's language. Older versions of the app stored sentences, which stay. */
export function describeNotice(content: string, text: Localized['text'], account: People): string {
  const notice = noticeContent.read(content);
  if (!notice) return content;
  const { kind, people = [], name, groupName = '', files = [] } = notice;
  const key = (people.length > 1 && textsOfSeveral[kind]) || texts[kind];
  // A newer version of the app may have stored a kind that this one does not know.
  return text(key ?? 'vl_common.message_type_unknown', {
    userName: name ? shortenName(name) : namePeople(people, text, account),
    groupName: shortenName(groupName),
    count: String(files.length),
  });
}
