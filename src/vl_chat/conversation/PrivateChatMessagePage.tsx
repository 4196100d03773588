import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CommonChatWidget } from './CommonChatWidget.tsx';
import { useReadOnlyHint } from './useReadOnlyHint.ts';

/** A conversation of two people without a group, or with people nearby, or one that can only be read. */
export function PrivateChatMessagePage({ chat }: { chat: ChatGeneralHandler }) {
  return <CommonChatWidget chat={chat} bottomHintParam={useReadOnlyHint(chat)} />;
}
