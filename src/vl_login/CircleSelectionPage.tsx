import { useState } from 'react';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { CommonToast } from '../vl_common/component/overlay/CommonToast.ts';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import { openFindPeoplePage } from '../vl_common/page/FindPeoplePage.tsx';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { CircleRestorePage } from './CircleRestorePage.tsx';
import styles from './CircleSelectionPage.module.css';
import { fetchCirclesToRestore } from './fetchCirclesToRestore.ts';
import { joinCustomRelay } from './joinCustomRelay.tsx';
import { StepPage } from './StepPage.tsx';

type Road = 'invite' | 'custom';

/** Asks how people want to join a circle. */
export function CircleSelectionPage() {
  const text = useText();
  const app = useApp();
  const { client, navigator, overlays } = app;
  const [road, setRoad] = useState<Road>();
  const [isBusy, during] = useOneAtATime();

  const goOn = () =>
    during(() => (road === 'invite' ? openFindPeoplePage(app, 'circle') : joinCustomRelay(app)));

  /** A second tap on a card goes on, as its arrow promises. */
  const choose = (chosen: Road) => (chosen === road ? void goOn() : setRoad(chosen));

  const restore = () =>
    during(async () => {
      const isStillHere = navigator.markPlace();
      const circles = await fetchCirclesToRestore(app);
      if (!isStillHere()) return;
      if (!circles.length) {
        CommonToast.show(overlays, text('vl_usercenter.restore_private_relay_no_circles'));
        return;
      }
      const goBack = () => void navigator.pop();
      void navigator.pushPage(<CircleRestorePage circles={circles} onSkip={goBack} />);
    });

  return (
    <StepPage
      title={text('vl_login.add_circle_title')}
      subtitle={text(
        chatsElsewhere.areNoted(client)
          ? 'vl_login.find_circle_again'
          : 'vl_login.join_circle_subtitle',
      )}
      action={text('vl_login.connect')}
      onAction={road && !isBusy ? goOn : undefined}
    >
      <OptionCard
        icon="link"
        title={text('vl_login.i_have_an_invite')}
        subtitle={text('vl_login.enter_invitation_code')}
        isChosen={road === 'invite'}
        onTap={() => choose('invite')}
      />
      <div className={styles.separator}>
        <KnText.labelSmall>{text('vl_login.or_connect_via')}</KnText.labelSmall>
      </div>
      <OptionCard
        icon="dns"
        title={text('vl_login.custom_relay')}
        subtitle={text('vl_login.custom_relay_desc')}
        isChosen={road === 'custom'}
        onTap={() => choose('custom')}
      />
      {client.needs.operator.circleApiBaseUrl && (
        <div className={styles.restore}>
          <KnButton.text expanded onTap={restore}>
            {text('vl_usercenter.restore_private_relay')}
          </KnButton.text>
        </div>
      )}
    </StepPage>
  );
}

interface OptionCardProps {
  icon: IconName;
  title: string;
  subtitle: string;
  isChosen: boolean;
  onTap: () => void;
}

function OptionCard({ icon, title, subtitle, isChosen, onTap }: OptionCardProps) {
  return (
    <button type="button" className={styles.card} aria-pressed={isChosen} onClick={onTap}>
      <KnIcon icon={icon} size={Adapt.px(28)} />
      <span className={styles.words}>
        <KnText.titleMedium>{title}</KnText.titleMedium>
        <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>{subtitle}</KnText.bodySmall>
      </span>
      <KnIcon icon="chevron_forward" size={Adapt.px(16)} color={ColorToken.onSurfaceVariant} />
    </button>
  );
}
