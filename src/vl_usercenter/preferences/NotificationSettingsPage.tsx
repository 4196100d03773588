import {
  KnSectionListView,
  type SectionListViewItem,
} from '../../vl_common/component/list/KnSectionListView.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import type { NotificationSwitches } from '../../vl_common/hub/NotificationSwitches.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';

/** The switches for notifications in the circle that the user is in. */
export function NotificationSettingsPage({ switches }: { switches: NotificationSwitches }) {
  const text = useText();
  const { overlays } = useApp();
  const [, during] = useOneAtATime();
  const { hearsWhileClosed, receive, send } = switches;
  const { hasRelay } = useCore().circle;
  const setReceiving = (isOn: boolean) =>
    during(() => VLLoading.during(overlays, () => switches.setAllowReceiveNotification(isOn)));

  const items: SectionListViewItem[] = [];
  if (send && hasRelay)
    items.push({
      items: [
        {
          kind: 'switcher',
          icon: 'chat_send',
          title: text('vl_usercenter.allow_send_notification'),
          value$: send,
          onChanged: (isOn) => switches.setAllowSendNotification(isOn),
        },
      ],
      footer: text('vl_usercenter.allow_send_notification_tips'),
    });
  if (receive)
    items.push({
      items: [
        {
          kind: 'switcher',
          icon: 'icon_setting_notification',
          title: text('vl_usercenter.allow_receive_notification'),
          value$: receive,
          onChanged: setReceiving,
        },
      ],
      footer: hearsWhileClosed
        ? text('vl_usercenter.allow_receive_notification_tips')
        : text('vl_usercenter.allow_receive_notification_while_open'),
    });
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.notification')} />}>
      <KnSectionListView items={items} />
    </KnScaffold>
  );
}
