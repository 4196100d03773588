import {
  KnSectionListView,
  type SectionListViewItem,
} from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';

/** Settings that most people never need. They belong to the device, not to the account. */
export function AdvancedSettingsPage() {
  const text = useText();
  const { appConfig, host, tor } = useApp().client;
  const [, during] = useOneAtATime();
  const usesTor = useNotifier(appConfig.useTorNetworkNotifier);
  const hasFailed = useNotifier(tor.hasFailed);
  const items: SectionListViewItem[] = [
    {
      items: [
        {
          kind: 'switcher',
          icon: 'info',
          title: text('vl_usercenter.show_message_info_option'),
          value$: appConfig.showMessageInfoOptionNotifier,
          onChanged: (value) => during(() => appConfig.updateShowMessageInfoOption(value)),
        },
      ],
      footer: text('vl_usercenter.show_message_info_option_description'),
    },
  ];
  if (host.tor)
    items.push({
      items: [
        {
          kind: 'switcher',
          icon: 'shield',
          title: text('vl_usercenter.use_tor_network'),
          value$: appConfig.useTorNetworkNotifier,
          onChanged: (value) => during(() => appConfig.updateUseTorNetwork(value)),
        },
      ],
      footer:
        usesTor && hasFailed
          ? text('vl_usercenter.tor_not_started')
          : text('vl_usercenter.use_tor_network_description'),
    });
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.advanced_settings')} />}>
      <KnSectionListView items={items} />
    </KnScaffold>
  );
}
