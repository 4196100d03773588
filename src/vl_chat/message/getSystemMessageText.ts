import type { Localized } from '../../vl_localizable/Localized.ts';

const notices: [pattern: RegExp, key: string][] = [
  [/^Note to Self chat created!?$/i, 'self_chat_created'],
  [/^Private chat created!?$/i, 'private_chat_created'],
  [/^Private group created!?$/i, 'private_group_created'],
  [/^You have been removed from the group!?$/i, 'removed_from_group'],
  [/^(.+?) +left the group!?$/is, 'user_left_group'],
  [/^(.+?) +joined the group!?$/is, 'user_joined_group'],
  [/^(.+?) invite you to join the private chat$/is, 'invite_private_chat'],
  [/^(.+?) invite you to join the private group$/is, 'invite_private_group'],
];

/** Notices are stored as English sentences and shown in the user's language. */
export function getSystemMessageText(notice: string, text: Localized['text']): string {
  for (const [pattern, key] of notices) {
    const match = pattern.exec(notice);
    if (match) return text(`vl_chat.${key}`, { userName: match[1] ?? '' });
  }
  return notice;
}
