import { useState } from 'react';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnPopupMenu } from '../../vl_common/component/overlay/KnPopupMenu.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import type { InputMoreItem } from '../input/InputMoreItem.ts';
import type { UIMessage, UITextMessage } from '../models/UIMessage.ts';
import type { UIUser } from '../models/UIUser.ts';
import { Chat } from './Chat.tsx';
import type { ChatUIConfig } from './ChatUIConfig.ts';

const [me, ada, noor] = ['Me', 'Ada Lind', 'نور حداد'].map((name, i): UIUser => {
  const id = String(i).repeat(64);
  return { id, profileRecord: new ValueNotifier({ ...newUser(id), name }) };
}) as [UIUser, UIUser, UIUser];

const onTap = () => {};

export const sampleConfig: ChatUIConfig = {
  avatarBuilder: ({ author }) => (
    <VLUserAvatar size={Adapt.px(40)} user={author.profileRecord.value} />
  ),
  contextMenuBuilder: (_, bubble) => (
    <KnPopupMenu trigger="longPress" items={[{ title: 'Copy', icon: 'icon_copy', onTap }]}>
      {bubble}
    </KnPopupMenu>
  ),
  repliedMessageBuilder: ({ repliedMessage }) =>
    repliedMessage?.type === 'text' && (
      <blockquote style={{ margin: '0 0 4px', opacity: 0.8 }}>{repliedMessage.text}</blockquote>
    ),
  customMessageBuilder: ({ metadata }) => String(metadata.title),
  cardBuilder: () => undefined,
  linkPreviewBuilder: ({ title }) => title,
  systemMessageBuilder: ({ metadata }) => (
    <p style={{ margin: '8px 8px 24px', textAlign: 'center' }}>{String(metadata.text)}</p>
  ),
  codeBlockBuilder: (codeText) => <pre style={{ margin: '4px 0' }}>{codeText}</pre>,
  mentionBuilder: () => undefined,
  onMessageTap: onTap,
  onMessageStatusTap: onTap,
  onSwipeToReply: onTap,
  onLinkTap: onTap,
  opensNostrLink: () => true,
};

export const sampleMoreItems: InputMoreItem[] = [
  { id: 'album', title: () => 'Photos', icon: 'photo_library', action: onTap },
  { id: 'camera', title: () => 'Camera', icon: 'photo_camera', action: onTap },
];

let count = 0;

export function sampleMessage(text: string, changes: Partial<UITextMessage> = {}): UITextMessage {
  const id = `message ${++count}`;
  const isMe = changes.author === me;
  const createdAt = 1_770_000_000_000 + count * 20_000;
  const basis = { id, remoteId: id, author: ada, createdAt, isMe, roomId: 'chat', text };
  return { type: 'text', ...basis, ...changes };
}

const question = sampleMessage('Did you get the tickets? The early train sells out fast.');
const conversation: UIMessage[] = [
  { ...sampleMessage(''), type: 'system', metadata: { text: 'Private chat started.' } },
  sampleMessage('Long ago '.repeat(500)),
  question,
  sampleMessage('Yes: https://example.com/tickets', {
    author: me,
    repliedMessageId: question.id,
    repliedMessage: question,
    reactions: [{ content: '+', authors: [ada.id, noor.id] }],
  }),
  sampleMessage('🎉'),
  sampleMessage('ممتاز! أراكم في المحطة الساعة الثامنة.\nBring a warm coat.', {
    author: noor,
    reactions: [{ content: '😂', authors: [me.id] }],
  }),
  sampleMessage('The door code is ```4711``` and you may need it.', { author: noor }),
  sampleMessage('On my way', { author: me, status: 'sending' }),
  sampleMessage('Wait for me', { author: me, status: 'error' }),
];

export function Samples() {
  const [messages$] = useState(
    () => new ValueNotifier<readonly UIMessage[]>(conversation.toReversed()),
  );

  async function send(text: string) {
    messages$.value = [sampleMessage(text, { author: me }), ...messages$.value];
    return true;
  }

  return (
    <div style={{ display: 'flex', height: 700 }}>
      <Chat
        messages={useNotifier(messages$)}
        showAuthorNames
        atNewestMessage
        noMoreOlderMessages
        onLoadOlder={async () => {}}
        onLoadNewer={async () => {}}
        uiConfig={sampleConfig}
        onSendPressed={send}
        inputMoreItems={sampleMoreItems}
      />
    </div>
  );
}
