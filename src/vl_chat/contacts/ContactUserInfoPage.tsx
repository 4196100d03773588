import { useEffect } from 'react';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { copyText } from '../../vl_common/page/copyText.ts';
import { ProfileRefreshUtils } from '../../vl_common/page/ProfileRefreshUtils.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import { ChatStarter } from '../newChat/ChatStarter.ts';
import { BlockButton } from './BlockButton.tsx';
import styles from './ContactUserInfoPage.module.css';
import { UserRemarkSettingsPage } from './UserRemarkSettingsPage.tsx';

interface ContactUserInfoPageProps {
  pubkey: string;
  /** The conversation from which the page was opened: it offers no new one. */
  chatId?: string;
}

/** Shows who somebody is. The user can write to them here, name them and block them. */
export function ContactUserInfoPage({ pubkey, chatId }: ContactUserInfoPageProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const { account } = core;
  const { hasRelay } = core.circle;
  const user = useNotifier(account.getUserNotifier(pubkey));
  const [isBusy, during] = useOneAtATime();
  const isMe = user.pubKey === account.currentPubKey;
  // People nearby have no public keys here: somebody with one can only be reached over a relay.
  const isReachable = hasRelay || !isValidPubKey(pubkey);

  useEffect(() => {
    if (hasRelay) account.profile.reloadProfileFromRelay(pubkey).catch(console.error);
  }, [account, hasRelay, pubkey]);

  const npub = Nip19.encodePubkey(user.pubKey);
  const starter = new ChatStarter(app, core);
  const write = () =>
    isMe ? starter.openSelfChat() : starter.createSecretChatWithConfirmation(user);
  const refresh = () => ProfileRefreshUtils.showUserProfileRefreshDialog(app, pubkey);

  const remark: ListViewItem = {
    kind: 'label',
    icon: 'edit_note',
    title: text('vl_chat.user_remark'),
    subtitle: user.nickName || text('vl_chat.no_remark'),
    onTap: () => void app.navigator.pushPage(<UserRemarkSettingsPage user={user} />),
  };
  const bio: ListViewItem = {
    kind: 'label',
    icon: 'icon_setting_bio',
    title: text('vl_chat.bio'),
    subtitle: user.about || text('vl_chat.no_bio'),
  };

  return (
    <KnScaffold
      appBar={
        <KnAppBar
          title={text('vl_chat.user_detail')}
          actions={
            hasRelay && (
              <KnButton.icon
                icon="refresh"
                label={text('vl_usercenter.update_profile')}
                onTap={isBusy ? undefined : () => during(refresh)}
              />
            )
          }
        />
      }
    >
      <KnSectionListView
        headerWidget={
          <div className={styles.header}>
            <VLUserAvatar size={Adapt.px(80)} user={user} />
            <KnText.titleLarge textAlign="center" maxLines={4} dir="auto">
              {user.name}
            </KnText.titleLarge>
            {hasRelay && (
              <button
                type="button"
                className={styles.key}
                onClick={() => during(() => copyText(app, npub))}
              >
                <KnText.bodySmall textAlign="center" maxLines={4}>
                  {npub}
                </KnText.bodySmall>
              </button>
            )}
          </div>
        }
        items={[{ items: isMe ? [bio] : hasRelay ? [remark, bio] : [remark] }]}
      />
      <div className={styles.bottom}>
        {!chatId && isReachable && (
          <KnButton.filled
            expanded
            height={Adapt.px(48)}
            onTap={isBusy ? undefined : () => during(write)}
          >
            {text(isMe ? 'vl_chat.file_transfer_assistant' : 'vl_chat.send_message')}
          </KnButton.filled>
        )}
        {!isMe && <BlockButton user={user} />}
      </div>
    </KnScaffold>
  );
}
