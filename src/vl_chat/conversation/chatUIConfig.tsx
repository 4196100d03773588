import { Nip27 } from '../../nostr/codecs/identifiers/Nip27.ts';
import type { ChatUIConfig } from '../../vl_chat_ui/chat/ChatUIConfig.ts';
import { kindOf } from '../../vl_common/hub/chatKinds.ts';
import { CustomMessage } from '../bubble/CustomMessage.tsx';
import { LinkPreview } from '../bubble/LinkPreview.tsx';
import { PersonCard } from '../bubble/PersonCard.tsx';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { personIn } from '../message/personIn.ts';
import { AuthorAvatar } from './AuthorAvatar.tsx';
import { leadsToPeople } from './ChatTitle.tsx';
import { CodeBlock } from './CodeBlock.tsx';
import { HeldToMention } from './HeldToMention.tsx';
import { Mention } from './Mention.tsx';
import { MessageLongPressMenu } from './MessageLongPressMenu.tsx';
import { RepliedMessage } from './RepliedMessage.tsx';
import { SystemMessage } from './SystemMessage.tsx';

/** What this app puts into the conversation view. */
export function chatUIConfig(chat: ChatGeneralHandler): ChatUIConfig {
  const { app, canAnswer, core, gestures, menu, session } = chat;
  const { isPublic } = kindOf(session);
  return {
    avatarBuilder: ({ author }) => {
      const avatar = (
        <AuthorAvatar
          author={author}
          app={app}
          chatId={chat.otherUser && session.chatId}
          isForFingers={leadsToPeople(chat)}
        />
      );
      return canAnswer ? (
        <HeldToMention chat={chat} pubkey={author.id}>
          {avatar}
        </HeldToMention>
      ) : (
        avatar
      );
    },
    contextMenuBuilder: (message, bubble) => (
      <MessageLongPressMenu chat={chat} message={message}>
        {bubble}
      </MessageLongPressMenu>
    ),
    repliedMessageBuilder: ({ repliedMessage, isMe }) =>
      repliedMessage && (
        <RepliedMessage
          message={repliedMessage}
          isInOwn={isMe}
          onTap={() => void chat.scrollToMessage(repliedMessage.id)}
        />
      ),
    customMessageBuilder: (message) => <CustomMessage message={message} chat={chat} />,
    cardBuilder: (text) => {
      const pubkey = isPublic ? undefined : personIn(text);
      return pubkey && <PersonCard pubkey={pubkey} />;
    },
    linkPreviewBuilder: (preview) => (
      <LinkPreview preview={preview} onLinkTap={gestures.linkPressHandler} />
    ),
    systemMessageBuilder: (message) => <SystemMessage message={message} />,
    codeBlockBuilder: (codeText) => (
      <CodeBlock codeText={codeText} onCopy={() => void menu.copy(codeText)} />
    ),
    mentionBuilder: (url) => {
      if (!/^nostr:(npub|nprofile)/i.test(url)) return undefined;
      const [mention] = Nip27.decodeProfileMention(url);
      return mention ? <Mention pubkey={mention.pubkey} app={app} core={core} /> : url;
    },
    onMessageTap: gestures.messagePressHandler,
    onMessageStatusTap: (message) => void gestures.messageStatusPressHandler(message),
    onSwipeToReply: canAnswer ? gestures.quoteMenuItemPressHandler : undefined,
    onLinkTap: gestures.linkPressHandler,
    opensNostrLink: (url) =>
      app.client.needs.operator.nostrWebGatewayPrefix !== undefined ||
      core.channels.decodeChannel(url) !== undefined,
  };
}
