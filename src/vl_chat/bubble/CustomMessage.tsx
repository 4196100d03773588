import type { ReactNode } from 'react';
import type { UICustomMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import type { CustomMessage as Content } from '../message/customMessage.ts';
import type { CustomMessageType } from '../message/messageKinds.ts';
import { messageViews } from './messageViews.tsx';

interface CustomMessageProps {
  message: UICustomMessage;
  chat: ChatParts;
}

/** What stands in the bubble of a message that is more than a text. */
export function CustomMessage({ message, chat }: CustomMessageProps) {
  return draw(message.metadata as Content, message, chat);
}

function draw<Type extends CustomMessageType>(
  { type, content }: Content<Type>,
  message: UICustomMessage,
  chat: ChatParts,
): ReactNode {
  return messageViews[type].draw(content, message, chat);
}
