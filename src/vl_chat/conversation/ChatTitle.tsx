import type { ReactNode } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { ChatSessionUtils } from '../../vl_common/hub/ChatSessionUtils.ts';
import { type ChatEntity, kindOf } from '../../vl_common/hub/chatKinds.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { ChatAvatar } from '../../vl_common/widgets/ChatAvatar.tsx';
import { SmartGroupAvatar } from '../../vl_common/widgets/SmartGroupAvatar.tsx';
import { useMissingConnection } from '../../vl_common/widgets/useMissingConnection.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import styles from './ChatTitle.module.css';

const SIZE = Adapt.px(36);

/** Shows whom the user is writing to. A tap opens the page about them. */
export function ChatTitle({ chat }: { chat: ChatGeneralHandler }) {
  return (
    <h1 className={styles.heading}>
      <Partner chat={chat} />
    </h1>
  );
}

/** Whether the title is a button that leads to the people in the chat. */
export function leadsToPeople({ core, otherUser, session }: ChatGeneralHandler): boolean {
  return otherUser !== undefined || (core.circle.hasRelay && !kindOf(session).unfollow);
}

function Partner({ chat }: { chat: ChatGeneralHandler }) {
  const { isSelfChat, otherUser, session } = chat;
  if (isSelfChat) return <SelfTitle />;
  if (otherUser) return <PersonTitle chat={chat} pubkey={otherUser} />;
  if (!leadsToPeople(chat)) return <PublicTitle chat={chat} />;
  return <GroupTitle chat={chat} groupId={session.groupId || session.chatId} />;
}

function SelfTitle() {
  const text = useText();
  return (
    <div className={styles.title}>
      <KnIcon icon="icon_self_chat" size={SIZE} />
      <Name>{text('vl_chat.file_transfer_assistant')}</Name>
      <KnIcon icon="verified" size={Adapt.px(16)} />
    </div>
  );
}

function PersonTitle({ chat, pubkey }: { chat: ChatGeneralHandler; pubkey: string }) {
  const { app, core, session } = chat;
  const user = useNotifier(core.account.getUserNotifier(pubkey));
  const openPage = () =>
    app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey, chatId: session.chatId });
  return (
    <button type="button" className={styles.title} onClick={() => void openPage()}>
      <VLUserAvatar size={SIZE} user={user} />
      <Name dir="auto">{getUserShowName(user)}</Name>
    </button>
  );
}

function GroupTitle({ chat, groupId }: { chat: ChatGeneralHandler; groupId: string }) {
  const { app, core } = chat;
  const { name } = useNotifier(core.groups.getPrivateGroupNotifier(groupId));
  const openPage = () => app.modules.module('vl_chat')?.GroupInfoPage({ groupId });
  return (
    <button type="button" className={styles.title} onClick={() => void openPage()}>
      <SmartGroupAvatar size={SIZE} groupId={groupId} core={core} />
      <Name dir="auto">{name}</Name>
    </button>
  );
}

/** The title of a chat that has no page about it. */
function PublicTitle({ chat: { core, session } }: { chat: ChatGeneralHandler }) {
  const entity = useNotifier<ChatEntity>(kindOf(session).entityOf(session, core));
  return (
    <div className={styles.title}>
      <ChatAvatar size={SIZE} entity={entity} isSelfChat={false} />
      <Name dir="auto">{ChatSessionUtils.nameOf(entity)}</Name>
    </div>
  );
}

/** A chat's name, and below it what is wrong with the connection. */
function Name({ dir, children }: { dir?: 'auto'; children: ReactNode }) {
  const missing = useMissingConnection();
  return (
    <span className={styles.name}>
      <KnText.titleLarge maxLines={1} dir={dir}>
        {children}
      </KnText.titleLarge>
      {missing && (
        <KnText.bodySmall maxLines={1} colorToken={ColorToken.onSurfaceVariant}>
          {missing.words}
        </KnText.bodySmall>
      )}
    </span>
  );
}
