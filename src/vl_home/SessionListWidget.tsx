import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { CommonImage } from '../vl_common/component/image/CommonImage.tsx';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../vl_common/hub/chatKinds.ts';
import { loadForTap } from '../vl_common/page/loadForTap.ts';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp, useCore } from '../vl_common/VLApp.ts';
import { UserRow } from '../vl_common/widgets/UserRow.tsx';
import { useNames } from '../vl_common/widgets/useNames.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { ArchivedChatsPage } from './ArchivedChatsPage.tsx';
import { SessionListView } from './SessionListView.tsx';
import styles from './SessionListWidget.module.css';
import { UnreadBadge } from './UnreadBadge.tsx';
import { useLastFriend } from './useLastFriend.ts';

interface SessionListWidgetProps {
  /** The rows of the last start, shown while the circle opens. The rows that are read then take over their elements. */
  lastRows?: readonly ChatSessionModelISAR[];
}

const nothing = new ValueNotifier(undefined);

/** The chats of the circle that the user is in. */
export function SessionListWidget({ lastRows }: SessionListWidgetProps) {
  const text = useText();
  const { hub, login } = useApp().client;
  const { core } = useNotifier(login.state);
  const read = useNotifier(hub.sessions?.sessions ?? nothing);
  const archived = useNotifier(hub.sessions?.archivedSessions ?? nothing);
  const sessions = lastRows ?? read;
  if (!sessions) return null;
  const hasArchivedChats = archived !== undefined && archived.length > 0;
  if (sessions.length || hasArchivedChats)
    return (
      <SessionListView
        label={text('vl_usercenter.chat')}
        sessions={sessions}
        core={core}
        footer={hasArchivedChats && <ArchivedFooter chats={archived} />}
      />
    );
  return archived && core?.circle.hasRelay && <EmptyState />;
}

/** Says how much is unread there, but for muted chats: friends go on writing into one that was put aside. */
function ArchivedFooter({ chats }: { chats: readonly ChatSessionModelISAR[] }) {
  const text = useText();
  const names = useNames();
  const { navigator } = useApp();
  const heard = chats.filter((chat) => !kindOf(chat).muterOf(chat, names).value.mute);
  const unreadCount = heard.reduce((sum, chat) => sum + chat.unreadCount, 0);
  return (
    <KnButton.text expanded onTap={() => void navigator.pushPage(<ArchivedChatsPage />)}>
      {text('vl_chat.archived_chats')}
      <UnreadBadge unreadCount={unreadCount} />
      <KnIcon icon="chevron_forward" color="currentColor" />
    </KnButton.text>
  );
}

/**
 * Says how to find the first person to chat with. In a hosted circle only its administrator can invite people, and all
 * others find them there.
 */
function EmptyState() {
  const text = useText();
  const app = useApp();
  const { client, modules } = app;
  const { account, circle, tenant } = useCore();
  const [, during] = useOneAtATime();
  const tenantInfo = useNotifier(tenant.info);
  const { isHosted } = circle;
  const { QRCodeDisplayPage } = modules.module('vl_usercenter') ?? {};
  const { ContactUserInfoPage, KnNewMessagePage: openNewMessage } = modules.module('vl_chat') ?? {};
  const friend = useLastFriend();

  async function findPeople() {
    const loaded = await loadForTap(app, () => import('../vl_common/page/FindPeoplePage.tsx'));
    await loaded?.openFindPeoplePage(app, 'friend');
  }

  if (friend === undefined) return null;
  return (
    <div className={styles.empty}>
      <CommonImage name="empty" size={Adapt.px(120)} />
      <div className={styles.texts}>
        <KnText.headlineSmall textAlign="center" headingLevel={2}>
          {text('vl_chat.welcome_to_sovna')}
        </KnText.headlineSmall>
        <KnText.bodyMedium textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
          {text('vl_chat.welcome_description')}
        </KnText.bodyMedium>
      </div>
      {friend && ContactUserInfoPage && (
        <div className={styles.friend}>
          <UserRow
            user={account.getUserNotifier(friend)}
            onTap={() => during(() => ContactUserInfoPage({ pubkey: friend }))}
          />
        </div>
      )}
      {!isHosted && (
        <KnButton.filled expanded onTap={() => during(findPeople)}>
          <KnIcon icon="person_add" color="currentColor" />
          {text('vl_chat.add_friends_to_chat')}
        </KnButton.filled>
      )}
      {isHosted && tenant.isAdministrator && QRCodeDisplayPage && (
        <KnButton.filled
          expanded
          onTap={() => during(() => QRCodeDisplayPage(client.login.currentCircle))}
        >
          <KnIcon icon="person_add" color="currentColor" />
          {text('vl_usercenter.invite_to_circle')}
        </KnButton.filled>
      )}
      {isHosted && !tenant.isAdministrator && openNewMessage && (
        <div className={styles.action} inert={!tenantInfo}>
          <KnButton.filled expanded onTap={() => during(openNewMessage)}>
            {text('vl_chat.send_message')}
          </KnButton.filled>
        </div>
      )}
      {!isHosted && QRCodeDisplayPage && (
        <KnButton.text onTap={() => during(() => QRCodeDisplayPage())}>
          {text('vl_chat.invite_friends_link')}
        </KnButton.text>
      )}
    </div>
  );
}
