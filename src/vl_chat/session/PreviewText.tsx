import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { messagePreviewText } from '../message/messagePreviewText.ts';

/** A message in one line. */
export function PreviewText({ message }: { message: UIMessage }) {
  return messagePreviewText(message, useText());
}
