import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { CircleEmptyWidget } from './CircleEmptyWidget.tsx';
import { HomeHeader } from './HomeHeader.tsx';
import { SessionListWidget } from './SessionListWidget.tsx';

/** Where people are when no other page is open. It outlives all circles. */
export function HomeScaffold() {
  const { circle, core } = useNotifier(useApp().client.login.state);
  return (
    <KnScaffold appBar={<HomeHeader />}>
      {core && <SessionListWidget key={circle?.id} />}
      {!circle && <CircleEmptyWidget />}
    </KnScaffold>
  );
}
