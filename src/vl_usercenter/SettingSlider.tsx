import { Fragment, type ReactNode, useContext, useEffect, useRef } from 'react';
import type { Circle } from '../chatcore/circle/Circle.ts';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import {
  KnSectionListView,
  type SectionListViewItem,
} from '../vl_common/component/list/KnSectionListView.tsx';
import type { CustomItemModel, ListViewItem } from '../vl_common/component/list/ListViewItem.ts';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import { ClosePageContext } from '../vl_common/component/page/ClosePageContext.ts';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useIsCurrentPage } from '../vl_common/navigator/NavigatorView.tsx';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { mentionUnsent } from '../vl_common/utils/mentionUnsent.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp, type VLApp } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { AboutSovnaPage } from './about/AboutSovnaPage.tsx';
import { AdvancedSettingsPage } from './advanced/AdvancedSettingsPage.tsx';
import { CircleBadge } from './circle/CircleBadge.tsx';
import { CircleDetailPage } from './circle/CircleDetailPage.tsx';
import { NotificationSettingsPage } from './preferences/NotificationSettingsPage.tsx';
import { SettingsDetailPage } from './preferences/SettingsDetailPage.tsx';
import { UserHeader } from './profile/UserHeader.tsx';
import { useWaysOut } from './profile/useWaysOut.tsx';
import styles from './SettingSlider.module.css';

/**
 * The settings, as a drawer beside the chats or as a page: the user, their circles, and what they prefer. `close` is
 * called when people have chosen a circle here, or on a page above. A circle that opens by itself leaves them here.
 */
export function SettingSlider({ close }: { close: () => void }) {
  const text = useText();
  const app = useApp();
  const isPage = useContext(ClosePageContext) !== undefined;
  const { account, circle } = useNotifier(app.client.login.state);
  const [, during] = useOneAtATime();
  const { logout, deletion } = useWaysOut();

  const isCurrent = useIsCurrentPage();
  const lastId = useRef(circle?.id);
  useEffect(() => {
    if (lastId.current !== circle?.id && !isCurrent) close();
    lastId.current = circle?.id;
  }, [circle?.id]);

  const others = account?.circles.filter(({ id }) => id !== circle?.id) ?? [];
  const addCircle: ListViewItem = {
    kind: 'custom',
    leading: (
      <span className={styles.add}>
        <KnIcon icon="chat_more_icon" />
      </span>
    ),
    titleWidget: (
      <KnText.bodyLarge colorToken={ColorToken.primary}>
        {text('vl_home.add_circle')}
      </KnText.bodyLarge>
    ),
    onTap: () => during(async () => app.modules.module('vl_login')?.joinCircle()),
  };
  const items: SectionListViewItem[] = [
    {
      header: text('vl_common.circles'),
      items: [
        ...(circle ? [circleRow(circle, { trailing: <CurrentMark circle={circle} /> })] : []),
        ...others.map((other) =>
          circleRow(other, { onTap: () => during(() => switchCircle(app, other, close)) }),
        ),
        addCircle,
      ],
    },
  ];
  const row = (icon: IconName, title: string, page: ReactNode): ListViewItem => ({
    kind: 'label',
    icon,
    title: text(title),
    onTap: () => void app.navigator.pushPage(page),
  });
  const preferences = [
    row('icon_setting_theme', 'vl_usercenter.preferences', <SettingsDetailPage />),
  ];
  const { notifications } = app.client.hub;
  if (circle && notifications) {
    const page = <NotificationSettingsPage switches={notifications} />;
    preferences.push(row('icon_setting_notification', 'vl_usercenter.notification', page));
  }
  preferences.push(row('settings', 'vl_usercenter.advanced_settings', <AdvancedSettingsPage />));
  const about = row('info', 'vl_usercenter.about_sovna', <AboutSovnaPage />);
  items.push({ items: preferences }, { items: [about] });
  if (!circle) items.push(logout);
  return (
    <KnScaffold appBar={isPage && <KnAppBar title={text('vl_usercenter.str_settings')} />}>
      <KnSectionListView
        headerWidget={<UserHeader isPage={isPage} />}
        items={items}
        footerWidget={!circle && deletion}
      />
    </KnScaffold>
  );
}

function circleRow(circle: Circle, end: Pick<CustomItemModel, 'trailing' | 'onTap'>): ListViewItem {
  return {
    kind: 'custom',
    leading: <CircleBadge name={circle.name} isCurrent={!end.onTap} />,
    titleWidget: (
      <KnText.bodyLarge isBold maxLines={2} dir="auto">
        {circle.name}
      </KnText.bodyLarge>
    ),
    subtitleWidget: circle.relayUrl && <Address text={circle.relayUrl} />,
    ...end,
  };
}

/** Breaks a long address before a dot or a port, not within a name. */
function Address({ text }: { text: string }) {
  return text.split(/(?=\.|:\d)/).map((part, index) => (
    <Fragment key={index}>
      <wbr />
      {part}
    </Fragment>
  ));
}

/** Marks the circle that the user is in, and leads to its settings once it is open. */
function CurrentMark({ circle }: { circle: Circle }) {
  const text = useText();
  const { client, navigator } = useApp();
  const { core } = useNotifier(client.login.state);
  return (
    <>
      <KnIcon icon="check_circle" />
      {core && (
        <KnButton.icon
          icon="settings"
          label={text('vl_usercenter.circle_settings')}
          onTap={() => navigator.pushPage(<CircleDetailPage circle={circle} />)}
        />
      )}
    </>
  );
}

async function switchCircle(app: VLApp, circle: Circle, close: () => void) {
  const { client, localized, overlays } = app;
  const { text } = localized;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text(
      client.mediaTurn.isCallOn.value
        ? 'vl_common.call_will_end'
        : 'vl_usercenter.switch_circle_confirm_title',
    ),
    content: await mentionUnsent(app, text('vl_usercenter.switch_circle_confirm_content')),
    confirmText: text('vl_common.switch_circle'),
  });
  if (!isSure) return;
  await VLLoading.during(overlays, () => client.login.switchToCircle(circle));
  close();
}
