import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CommonChatWidget } from './CommonChatWidget.tsx';
import { useBlockedHint } from './useBlockedHint.ts';

/** A conversation of two people without a group, or with people nearby. */
export function PrivateChatMessagePage({ chat }: { chat: ChatGeneralHandler }) {
  const text = useText();
  const blockedHint = useBlockedHint(chat);
  const { circle, mesh } = chat.core;
  const hint = circle.hasRelay || mesh ? blockedHint : { text: text('vl_chat.mesh_not_here') };
  return <CommonChatWidget chat={chat} bottomHintParam={hint} />;
}
