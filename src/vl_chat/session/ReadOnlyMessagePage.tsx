import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { CommonChatWidget } from './CommonChatWidget.tsx';

/** A conversation in which the user never writes. */
export function ReadOnlyMessagePage({ chat }: { chat: ChatGeneralHandler }) {
  const text = useText();
  return (
    <CommonChatWidget chat={chat} bottomHintParam={{ text: text('vl_chat.read_only_hint') }} />
  );
}
