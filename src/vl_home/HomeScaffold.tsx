import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { CommonImage } from '../vl_common/component/image/CommonImage.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useOneAtATime } from '../vl_common/utils/useOneAtATime.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import styles from './HomeScaffold.module.css';
import { SessionListWidget } from './SessionListWidget.tsx';

/** Where people are when no other page is open. It outlives all circles. */
export function HomeScaffold() {
  const text = useText();
  const { client } = useApp();
  const { circle, core } = useNotifier(client.login.state);
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.chat')} />}>
      {core && <SessionListWidget key={circle?.id} />}
      {!circle && <CircleEmptyWidget />}
    </KnScaffold>
  );
}

function CircleEmptyWidget() {
  const text = useText();
  const { modules } = useApp();
  const [, during] = useOneAtATime();
  return (
    <div className={styles.empty}>
      <CommonImage name="empty" size={Adapt.px(120)} />
      <KnText.headlineSmall textAlign="center">
        {text('vl_home.join_or_create_circle_now')}
      </KnText.headlineSmall>
      <KnButton.filled
        expanded
        height={Adapt.px(52)}
        onTap={() => during(async () => modules.module('vl_login')?.joinCircle())}
      >
        {text('vl_home.join_circle')}
      </KnButton.filled>
    </div>
  );
}
