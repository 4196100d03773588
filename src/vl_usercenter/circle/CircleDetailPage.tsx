import { useEffect } from 'react';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import {
  KnSectionListView,
  type SectionListViewItem,
} from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useIsCurrentPage } from '../../vl_common/navigator/NavigatorView.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { NamedHeader } from '../../vl_common/widgets/NamedHeader.tsx';
import { FileServerPage } from '../fileServers/FileServerPage.tsx';
import { CircleBadge } from './CircleBadge.tsx';
import { deleteFiles, renameCircle } from './circleActions.ts';
import { leaveCircle } from './leaveCircle.tsx';
import { useMembers } from './useMembers.tsx';

/** Shows the circle that the user is in: its name, its servers and its members. People can leave it here. */
export function CircleDetailPage({ circle: opened }: { circle: Circle }) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const { tenant } = core;
  const { account } = useNotifier(app.client.login.state);
  const info = useNotifier(tenant.info);
  const circle = account?.circles.find(({ id }) => id === opened.id) ?? opened;
  const members = useMembers(circle);
  const [, during] = useOneAtATime();
  const { hasRelay, isHosted } = core.circle;
  // Other circles have their name on this device only.
  const mayRename = !isHosted || tenant.isAdministrator;

  const isCurrent = useIsCurrentPage();
  useEffect(() => {
    if (isCurrent) tenant.makeSure();
  }, [tenant, isCurrent]);

  const sections: SectionListViewItem[] = [];
  if (!isHosted && hasRelay)
    sections.push({
      items: [
        {
          kind: 'label',
          icon: 'wifi_tethering',
          title: text('vl_usercenter.relay_server'),
          subtitle: circle.relayUrl,
        },
        {
          kind: 'label',
          icon: 'settings',
          title: text('vl_usercenter.file_server_setting'),
          onTap: () => void app.navigator.pushPage(<FileServerPage />),
        },
      ],
      footer: text('vl_usercenter.relay_server_description'),
    });
  if (info && tenant.isAdministrator)
    sections.push({
      items: [
        {
          kind: 'label',
          icon: 'storage',
          title: text('vl_usercenter.storage'),
          onTap: () => during(() => deleteFiles(app, core, info.tenantId)),
        },
      ],
    });
  if (members) sections.push(members);

  return (
    <KnScaffold
      appBar={
        <KnAppBar
          title={text('vl_usercenter.circle_settings')}
          actions={
            <KnButton.icon
              icon="more_vert"
              label={text('vl_common.more')}
              onTap={() => during(() => leaveCircle(app, core, circle))}
            />
          }
        />
      }
    >
      <KnSectionListView
        headerWidget={
          <NamedHeader
            picture={<CircleBadge name={circle.name} isCurrent size={Adapt.px(80)} />}
            name={circle.name}
            rename={
              mayRename
                ? {
                    label: text('vl_usercenter.edit_circle_name'),
                    onTap: () => during(() => renameCircle(app, circle)),
                  }
                : undefined
            }
          />
        }
        items={sections}
      />
    </KnScaffold>
  );
}
