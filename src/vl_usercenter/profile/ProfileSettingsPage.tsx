import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { ProfileRefreshUtils } from '../../vl_common/page/ProfileRefreshUtils.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import { AvatarDisplayPage } from './AvatarDisplayPage.tsx';
import { KeysPage } from './KeysPage.tsx';
import styles from './profile.module.css';
import { BioSettingsPage, NicknameSettingsPage } from './profilePages.tsx';
import { useWaysOut } from './useWaysOut.tsx';

/** What the user tells others about themselves. People can also log out here, or delete their account. */
export function ProfileSettingsPage() {
  const text = useText();
  const app = useApp();
  const { client, navigator } = app;
  const { loginUser } = client;
  const user = useNotifier(loginUser.user);
  const [isBusy, during] = useOneAtATime();
  const { logout, deletion } = useWaysOut();
  const { hasRelay, isHosted } = useCore().circle;
  const openPhoto = (isForEditing: boolean) => () =>
    void navigator.pushPage(<AvatarDisplayPage isForEditing={isForEditing} />, 'opacity');
  const refresh = hasRelay && !isHosted && (
    <KnButton.icon
      icon="refresh"
      label={text('vl_usercenter.update_profile')}
      onTap={
        isBusy ? undefined : () => during(() => ProfileRefreshUtils.showProfileRefreshDialog(app))
      }
    />
  );
  const nickname: ListViewItem = {
    kind: 'label',
    icon: 'icon_setting_nickname',
    title: text('vl_usercenter.nickname'),
    value$: loginUser.name,
    onTap: () => navigator.pushPage(<NicknameSettingsPage />),
  };
  const bio: ListViewItem = {
    kind: 'label',
    icon: 'icon_setting_bio',
    title: text('vl_usercenter.bio'),
    value$: loginUser.bio,
    onTap: () => navigator.pushPage(<BioSettingsPage />),
  };
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.profile')} actions={refresh} />}>
      <KnSectionListView
        headerWidget={
          <div className={styles.header}>
            <VLUserAvatar
              user={user}
              size={Adapt.px(80)}
              onTap={hasRelay ? openPhoto(false) : undefined}
            />
            {hasRelay && (
              <KnButton.tonal onTap={openPhoto(true)}>
                {text('vl_common.edit_photo')}
              </KnButton.tonal>
            )}
          </div>
        }
        items={[
          { items: hasRelay ? [nickname, bio] : [nickname] },
          {
            items: [
              {
                kind: 'label',
                icon: 'icon_setting_security',
                title: text('vl_usercenter.keys'),
                onTap: () => navigator.pushPage(<KeysPage />),
              },
            ],
          },
          logout,
        ]}
        footerWidget={deletion}
      />
    </KnScaffold>
  );
}
