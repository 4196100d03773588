import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CallButtons } from './CallButtons.tsx';
import { CommonChatWidget } from './CommonChatWidget.tsx';
import { useAdminsNewPhone } from './useAdminsNewPhone.ts';
import { useFormerMember } from './useFormerMember.ts';
import { useNewPhone } from './useNewPhone.ts';
import { useReadOnlyHint } from './useReadOnlyHint.ts';

interface ChatGroupMessagePageProps {
  chat: ChatGeneralHandler;
  groupId: string;
}

/** The conversation of a group, or of two people, who are a group, too. */
export function ChatGroupMessagePage({ chat, groupId }: ChatGroupMessagePageProps) {
  const text = useText();
  const hint = useReadOnlyHint(chat);
  const group = useNotifier(chat.core.groups.getPrivateGroupNotifier(groupId));
  const { isLeftBehind, isNotInvited, isUnanswered } = group;
  const state =
    (isUnanswered && !isNotInvited && 'vl_chat.waiting_for_answer') ||
    (isLeftBehind && 'vl_chat.left_behind');
  const newPhone = useNewPhone(chat, groupId);
  const adminsNewPhone = useAdminsNewPhone(chat, groupId);
  const formerMember = useFormerMember(chat, groupId);
  const status =
    formerMember ?? newPhone ?? adminsNewPhone ?? (state && { statusText: text(state) });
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
