import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CommonChatWidget } from './CommonChatWidget.tsx';

/** A chat of two that is no group. */
export function PrivateChatMessagePage(props: { chat: ChatGeneralHandler; pubkey: string }) {
  const { chat, pubkey } = props;
  const text = useText();
  const { blockedList } = useNotifier(chat.author.profileRecord);
  const hint = blockedList.includes(pubkey)
    ? { text: text('vl_chat.user_blocked_hint'), onTap: () => void chat.unblockOtherUser() }
    : undefined;
  return <CommonChatWidget chat={chat} bottomHintParam={hint} />;
}
