import { memo } from 'react';
import { MessageType } from '../chatcore/chat/messages/MessageType.ts';
import { noticeContent } from '../chatcore/chat/messages/noticeContent.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnListTileActions } from '../vl_common/component/overlay/KnListTileActions.tsx';
import { type ChatSessionModelISAR, isSelfChat } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatSessionUtils } from '../vl_common/hub/ChatSessionUtils.ts';
import { type ChatEntity, kindOf } from '../vl_common/hub/chatKinds.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useLocalized, useText } from '../vl_common/utils/useText.ts';
import { useToday } from '../vl_common/utils/useToday.ts';
import { VLDateUtils } from '../vl_common/utils/VLDateUtils.ts';
import { ChatAvatar } from '../vl_common/widgets/ChatAvatar.tsx';
import { useNames } from '../vl_common/widgets/useNames.ts';
import { WrittenText } from '../vl_common/widgets/WrittenText.tsx';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import type { SessionActions } from './SessionActions.ts';
import styles from './SessionListItemWidget.module.css';
import { SessionPreview } from './SessionPreview.tsx';
import { UnreadBadge } from './UnreadBadge.tsx';

interface SessionListItemProps {
  session: ChatSessionModelISAR;
  /** Missing while the circle opens: then nothing can be done with a chat. */
  actions?: SessionActions;
}

/** A chat in a list. A tap opens it, a long press shows what can be done with it. */
export const SessionListItemWidget = memo((props: SessionListItemProps) => {
  const { session, actions } = props;
  const text = useText();
  const names = useNames();
  const kind = kindOf(session);
  const entity = useNotifier<ChatEntity>(kind.entityOf(session, names));
  const { mute } = useNotifier<ChatEntity>(kind.muterOf(session, names));
  const { alwaysTop, isArchived } = session;
  const isSelf = isSelfChat(session, names.account.currentPubKey);
  const name = isSelf ? text('vl_chat.file_transfer_assistant') : ChatSessionUtils.nameOf(entity);

  const menu = [
    {
      id: 'pin',
      label: text(alwaysTop ? 'vl_chat.unpin_item' : 'vl_chat.pin_item'),
      icon: alwaysTop ? 'keep_off' : 'keep',
      onTap: () => actions?.togglePin(session),
    },
    {
      id: 'archive',
      label: text(isArchived ? 'vl_chat.unarchive_item' : 'vl_chat.archive_item'),
      icon: 'archive',
      onTap: () => actions?.toggleArchive(session),
    },
    {
      id: 'mute',
      label: text(mute ? 'vl_chat.un_mute_item' : 'vl_chat.mute_item'),
      icon: mute ? 'volume_up' : 'volume_off',
      onTap: () => actions?.toggleMute(session),
    },
    {
      id: 'delete',
      label: text(kind.isAlwaysThere ? 'vl_chat.clear_history' : 'vl_chat.delete'),
      icon: 'delete',
      isDestructive: true,
      onTap: () => void actions?.delete(session),
    },
  ] as const;

  return (
    <KnListTileActions actions={menu}>
      <button
        type="button"
        className={`${styles.row} ${alwaysTop && !isArchived ? styles.pinned : ''}`}
        onPointerDown={() => actions?.prepare(session)}
        onClick={() => void actions?.open(session)}
      >
        <ChatAvatar size={Adapt.px(40)} entity={entity} isSelfChat={isSelf} />
        <span className={styles.texts}>
          <span className={styles.line}>
            <span className={styles.name}>
              <KnText.bodyLarge maxLines={1} dir="auto" isBold={session.unreadCount > 0}>
                {name}
              </KnText.bodyLarge>
              {isSelf && <KnIcon icon="verified" size={Adapt.px(16)} />}
            </span>
            {session.createTime > 0 && <Time time={session.createTime} />}
          </span>
          <span className={styles.line}>
            <Subtitle session={session} />
            <UnreadBadge unreadCount={session.unreadCount} isMute={mute} />
          </span>
        </span>
      </button>
    </KnListTileActions>
  );
});

function Time({ time }: { time: number }) {
  const localized = useLocalized();
  useToday();
  return (
    <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant}>
      {VLDateUtils.convertTimeFormatString2(time, localized)}
    </KnText.labelSmall>
  );
}

/** Shows a mention first, otherwise a draft that can still be sent, otherwise the newest message. */
function Subtitle({ session }: { session: ChatSessionModelISAR }) {
  const text = useText();
  const { contentType, mentionMessageIds } = session;
  const draft = (!isRemoved(session) && session.draft) || '';
  const isMentioned = mentionMessageIds.length > 0;
  const showsDraft = !isMentioned && draft !== '';
  const isWritten = showsDraft || contentType !== MessageType.system;
  const marker = isMentioned
    ? text('vl_chat.session_content_mentioned')
    : draft && text('vl_chat.session_content_draft');
  return (
    <KnText.bodyMedium
      maxLines={2}
      dir={isWritten ? 'auto' : undefined}
      colorToken={ColorToken.onSecondaryContainer}
    >
      {marker && <span className={styles.marker}>[{marker}] </span>}
      {showsDraft ? <WrittenText text={draft} /> : <SessionPreview session={session} />}
    </KnText.bodyMedium>
  );
}

/** Whether the newest line says that the user was removed from the group. */
function isRemoved({ content = '', contentType }: ChatSessionModelISAR): boolean {
  return contentType === MessageType.system && noticeContent.read(content)?.kind === 'removed';
}
