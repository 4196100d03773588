import { useEffect, useMemo, useRef, useState } from 'react';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useIsCurrentPage } from '../vl_common/navigator/NavigatorView.tsx';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { NamesContext } from '../vl_common/widgets/useNames.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { CircleEmptyWidget } from './CircleEmptyWidget.tsx';
import { HomeHeader } from './HomeHeader.tsx';
import { namesIn } from './namesIn.ts';
import { SessionListWidget } from './SessionListWidget.tsx';
import { SideDrawer } from './SideDrawer.tsx';
import { tellHowToKeepAccount } from './tellHowToKeepAccount.tsx';
import { tellMissingChats } from './tellMissingChats.ts';

/** The page below all others. It stays when the user changes circles. */
export function HomeScaffold() {
  const app = useApp();
  const { client, modules } = app;
  const { circle, core } = useNotifier(client.login.state);
  const lastChats = useNotifier(client.lastChats.shown);
  const lastNames = useMemo(() => lastChats && namesIn(lastChats), [lastChats]);
  const [isDrawerOpen, setDrawerOpen] = useState(false);
  const closeDrawer = () => setDrawerOpen(false);
  const circleId = lastChats?.circleId ?? circle?.id;

  const isResting = useIsCurrentPage() && !isDrawerOpen;
  const hasGoneOn = useRef(false);
  useEffect(() => {
    if (!isResting) hasGoneOn.current = true;
    // At the start people have come for something else, like a new message.
    else if (hasGoneOn.current) return tellHowToKeepAccount(app);
  }, [isResting, app]);
  useEffect(() => {
    if (isResting && core) return tellMissingChats(app);
  }, [isResting, app, core]);
  return (
    <SideDrawer
      isOpen={isDrawerOpen}
      onOpenChange={setDrawerOpen}
      drawer={modules.module('vl_usercenter')?.settingSliderBuilder(closeDrawer)}
    >
      <KnScaffold
        appBar={<HomeHeader onAvatarTap={() => setDrawerOpen(true)} />}
        backgroundColor={ColorToken.surface}
      >
        {(lastChats || core) && (
          <NamesContext value={lastNames ?? core}>
            <SessionListWidget key={circleId} lastRows={lastChats?.rows} />
          </NamesContext>
        )}
        {!circleId && <CircleEmptyWidget />}
      </KnScaffold>
    </SideDrawer>
  );
}
