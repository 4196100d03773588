import type { UICustomMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import { type CustomMessage as Content, CustomMessageType } from '../message/customMessage.ts';
import { PreviewText } from '../session/PreviewText.tsx';
import { AudioMessagePage } from './AudioMessagePage.tsx';
import { ChatCallMessage } from './ChatCallMessage.tsx';
import { ChatImageMessage } from './ChatImageMessage.tsx';
import { ChatNoteMessage } from './ChatNoteMessage.tsx';
import { ChatTemplateMessage } from './ChatTemplateMessage.tsx';
import { ChatVideoMessage } from './ChatVideoMessage.tsx';
import { UnknownMessage } from './UnknownMessage.tsx';

interface CustomMessageProps {
  message: UICustomMessage;
  chat: ChatParts;
}

/** What stands in the bubble of a message that is more than a text: each kind has its own look, or else a line. */
export function CustomMessage({ message, chat }: CustomMessageProps) {
  const { type, content } = message.metadata as Content;
  switch (type) {
    case CustomMessageType.call:
      return <ChatCallMessage call={content} isMe={message.isMe} />;
    case CustomMessageType.imageSending:
      return <ChatImageMessage message={message} picture={content} chat={chat} />;
    case CustomMessageType.template:
      return <ChatTemplateMessage {...content} />;
    case CustomMessageType.note:
      return <ChatNoteMessage note={content} />;
    case CustomMessageType.voice:
      return <AudioMessagePage voice={content} author={message.author.id} chat={chat} />;
    case CustomMessageType.video:
      return <ChatVideoMessage message={message} film={content} chat={chat} />;
    case CustomMessageType.unknown:
      return <UnknownMessage />;
    default:
      return <PreviewText message={message} />;
  }
}
