import { newUser } from '../chatcore/account/UserDBISAR.ts';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { KnProgressIndicator } from '../vl_common/component/KnProgressIndicator.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { useMissingConnection } from '../vl_common/widgets/useMissingConnection.ts';
import { VLUserAvatar } from '../vl_common/widgets/VLUserAvatar.tsx';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './HomeHeader.module.css';

/** Shows who is signed in, and whether their circle is connected. */
export function HomeHeader({ onAvatarTap }: { onAvatarTap: () => void }) {
  const text = useText();
  const { client, modules } = useApp();
  const [, during] = useOneAtATime();
  const user = useNotifier(client.loginUser.user);
  const { core } = useNotifier(client.login.state);
  const last = useNotifier(client.lastChats.shown);
  const openNewMessage = modules.module('vl_chat')?.KnNewMessagePage;
  const canWrite = openNewMessage && (core?.circle ?? last)?.hasRelay;
  return (
    <KnAppBar
      leading={
        <button
          type="button"
          className={styles.avatar}
          aria-label={text('vl_usercenter.str_settings')}
          onClick={onAvatarTap}
        >
          <VLUserAvatar
            user={user ?? (last && { ...newUser(last.owner), ...last.users[last.owner] })}
            size={Adapt.px(32)}
          />
        </button>
      }
      title={<Title />}
      actions={
        canWrite && (
          <KnButton.icon
            icon="icon_common_add"
            iconSize={Adapt.px(28)}
            label={text('vl_chat.str_title_new_message')}
            onTap={() => during(openNewMessage)}
          />
        )
      }
    />
  );
}

function Title() {
  const text = useText();
  const { client } = useApp();
  const { account, circle } = useNotifier(client.login.state);
  const missing = useMissingConnection();
  // After a change of circles, its name tells people why they see other chats.
  const hasSeveralCircles = account !== undefined && account.circles.length > 1;
  return (
    <div className={styles.title}>
      <h1>
        {missing?.isConnecting && (
          <KnProgressIndicator.circular size={Adapt.px(20)} color={ColorToken.onSurfaceVariant} />
        )}
        {missing ? (
          <KnText.titleMedium maxLines={1}>{missing.words}</KnText.titleMedium>
        ) : (
          <KnText.titleLarge maxLines={1}>{text('vl_usercenter.chat')}</KnText.titleLarge>
        )}
      </h1>
      {hasSeveralCircles && (
        <KnText.labelSmall dir="auto" maxLines={1} colorToken={ColorToken.onSurfaceVariant}>
          {circle?.name}
        </KnText.labelSmall>
      )}
    </div>
  );
}
