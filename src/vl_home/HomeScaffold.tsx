import { useState } from 'react';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { CircleEmptyWidget } from './CircleEmptyWidget.tsx';
import { HomeHeader } from './HomeHeader.tsx';
import { SessionListWidget } from './SessionListWidget.tsx';
import { SideDrawer } from './SideDrawer.tsx';

/** Where people are when no other page is open. It outlives all circles. */
export function HomeScaffold() {
  const { client, modules } = useApp();
  const { circle, core } = useNotifier(client.login.state);
  const [isDrawerOpen, setDrawerOpen] = useState(false);
  const closeDrawer = () => setDrawerOpen(false);
  return (
    <SideDrawer
      isOpen={isDrawerOpen}
      onOpenChange={setDrawerOpen}
      drawer={modules.module('vl_usercenter')?.settingSliderBuilder(closeDrawer)}
    >
      <KnScaffold appBar={<HomeHeader onAvatarTap={() => setDrawerOpen(true)} />}>
        {core && <SessionListWidget key={circle?.id} />}
        {!circle && <CircleEmptyWidget />}
      </KnScaffold>
    </SideDrawer>
  );
}
