import { useSyncExternalStore } from 'react';
import type { ChatHintParam } from '../../vl_chat_ui/chat/Chat.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CallButtons } from './CallButtons.tsx';
import { CommonChatWidget } from './CommonChatWidget.tsx';
import { useBlockedHint } from './useBlockedHint.ts';
import { useFormerMember } from './useFormerMember.ts';
import { useNewPhone } from './useNewPhone.ts';

interface ChatGroupMessagePageProps {
  chat: ChatGeneralHandler;
  groupId: string;
}

/** The conversation of a group, or of two people, who are a group, too. */
export function ChatGroupMessagePage({ chat, groupId }: ChatGroupMessagePageProps) {
  const text = useText();
  const hint = useHint(chat, groupId);
  const group = useNotifier(chat.core.groups.getPrivateGroupNotifier(groupId));
  const { isLeftBehind, isUnanswered } = group;
  const state =
    (isUnanswered && 'vl_chat.waiting_for_answer') || (isLeftBehind && 'vl_chat.left_behind');
  const newPhone = useNewPhone(chat, groupId);
  const formerMember = useFormerMember(chat, groupId);
  const status = formerMember ?? newPhone ?? (state && { statusText: text(state) });
  const canCall = chat.otherUser !== undefined && !hint && !isUnanswered && !formerMember;
  return (
    <CommonChatWidget
      chat={chat}
      bottomHintParam={hint}
      actions={canCall && <CallButtons chat={chat} />}
      {...status}
    />
  );
}

/** Returns why the user can't write here at the moment, and what a tap does about it. */
function useHint(chat: ChatGeneralHandler, groupId: string): ChatHintParam | undefined {
  const { author, core } = chat;
  const text = useText();
  const blockedHint = useBlockedHint(chat);
  const { groups } = core;
  const group = useNotifier(groups.getPrivateGroupNotifier(groupId));
  const { groupsList } = useNotifier(author.profileRecord);
  const newer = useSyncExternalStore(groups.lastChanged.subscribe, () =>
    groups.chatsOfTwo.findNewer(group),
  );
  if (!group.members.includes(author.id)) return { text: text('vl_chat_ui.not_in_group') };
  if (!groupsList.includes(groupId))
    return { text: text('vl_chat_ui.group_join'), onTap: () => void chat.joinGroup(groupId) };
  if (newer) return { text: text('vl_chat.newer_chat_hint'), onTap: () => void chat.goOnIn(newer) };
  return blockedHint;
}
