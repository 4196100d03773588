import type { Localized } from '../../vl_localizable/Localized.ts';

type Notice = [pattern: RegExp, key: string];

const beginnings: Notice[] = [
  [/^Note to Self chat created!?$/i, 'vl_chat.self_chat_created'],
  [/^Private chat created!?$/i, 'vl_chat.private_chat_created'],
  [/^Private group created!?$/i, 'vl_chat.private_group_created'],
  [/^(.+?) invite you to join the private chat$/is, 'vl_chat.invite_private_chat'],
  [/^(.+?) invite you to join the private group$/is, 'vl_chat.invite_private_group'],
];
/** A name may hold thousands of blanks: each is looked at once. */
const notices: Notice[] = [
  ...beginnings,
  [/^You have been removed from the group!?$/i, 'vl_chat.removed_from_group'],
  [/^(.*\S) +left the group!?$/is, 'vl_chat.user_left_group'],
  [/^(.*\S) +joined the group!?$/is, 'vl_chat.user_joined_group'],
];

/** Notices are stored as English sentences and shown in the user's language. */
export function getSystemMessageText(notice: string, text: Localized['text']): string {
  for (const [pattern, key] of notices) {
    const match = pattern.exec(notice);
    if (match) return text(key, { userName: beginningOf(match[1] ?? '') });
  }
  return notice;
}

/** People may call themselves whatever they like, and at any length. */
function beginningOf(names: string): string {
  const [beginning = ''] = /^.{0,200}/su.exec(names) ?? [];
  return beginning.length < names.length ? `${beginning}…` : names;
}

/** Whether the notice tells of a new chat. */
export function beginsChat(notice: string): boolean {
  return beginnings.some(([pattern]) => pattern.test(notice));
}
