import type { ChatHintParam } from '../../vl_chat_ui/chat/Chat.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/** Returns a hint if the user has blocked the other person, and so can't write to them. A tap takes that back. */
export function useBlockedHint(chat: ChatGeneralHandler): ChatHintParam | undefined {
  const { author, otherUser = '' } = chat;
  const text = useText();
  const { blockedList } = useNotifier(author.profileRecord);
  if (blockedList.includes(otherUser))
    return { text: text('vl_chat.unmute_unblock_user'), onTap: () => void chat.unblockOtherUser() };
}
