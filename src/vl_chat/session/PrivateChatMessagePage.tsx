import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CommonChatWidget } from './CommonChatWidget.tsx';
import { useBlockedHint } from './useBlockedHint.ts';

/** A chat of two that is no group. */
export function PrivateChatMessagePage({ chat }: { chat: ChatGeneralHandler }) {
  return <CommonChatWidget chat={chat} bottomHintParam={useBlockedHint(chat)} />;
}
