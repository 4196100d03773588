import type { ReactNode } from 'react';
import type { UICustomMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { ChatGestureHandler } from '../handler/ChatGestureHandler.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import { CustomMessageType, type MessageContents } from '../message/messageKinds.ts';
import { AudioMessagePage } from './AudioMessagePage.tsx';
import { ChatCallMessage } from './ChatCallMessage.tsx';
import { ChatImageMessage } from './ChatImageMessage.tsx';
import { ChatNoteMessage } from './ChatNoteMessage.tsx';
import { ChatTemplateMessage } from './ChatTemplateMessage.tsx';
import { ChatVideoMessage } from './ChatVideoMessage.tsx';
import { UnknownMessage } from './UnknownMessage.tsx';

/** What the screen does with a kind of message. */
interface MessageView<Content> {
  /** Draws what stands in its bubble, or in the place of one. */
  draw(content: Content, message: UICustomMessage, chat: ChatParts): ReactNode;
  /** What a tap on it does. */
  press(content: Content, gestures: ChatGestureHandler, message: UICustomMessage): void;
}

/** One row for each kind. `messageKinds` has what is known of it without a screen: the list of chats needs only that. */
export const messageViews: {
  readonly [Type in CustomMessageType]: MessageView<MessageContents[Type]>;
} = {
  [CustomMessageType.call]: {
    draw: (call, { isMe }) => <ChatCallMessage call={call} isMe={isMe} />,
    press: ({ media }, gestures) => void gestures.startCall(media),
  },
  [CustomMessageType.template]: {
    draw: (card) => <ChatTemplateMessage {...card} />,
    press: ({ link }, gestures) => gestures.cardPressHandler(link),
  },
  [CustomMessageType.note]: {
    draw: (note) => <ChatNoteMessage note={note} />,
    press: ({ link }, gestures) => gestures.cardPressHandler(link),
  },
  [CustomMessageType.imageSending]: {
    draw: (picture, message, chat) => (
      <ChatImageMessage message={message} picture={picture} chat={chat} />
    ),
    press: (picture, gestures, message) => void gestures.imageMessagePressHandler(message, picture),
  },
  [CustomMessageType.video]: {
    draw: (film, message, chat) => <ChatVideoMessage message={message} film={film} chat={chat} />,
    press: (film, gestures) => void gestures.videoMessagePressHandler(film),
  },
  [CustomMessageType.voice]: {
    draw: (voice, message, chat) => (
      <AudioMessagePage message={message} voice={voice} chat={chat} />
    ),
    press: (voice, gestures, { remoteId }) => {
      const isOnDisk = remoteId !== undefined;
      if (isOnDisk) void gestures.audioMessagePressHandler(voice);
    },
  },
  [CustomMessageType.unknown]: {
    draw: () => <UnknownMessage />,
    press: () => {},
  },
};
