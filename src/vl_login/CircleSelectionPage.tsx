import { useState } from 'react';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnDialog } from '../vl_common/component/overlay/KnDialog.tsx';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { CircleJoinUtils } from '../vl_common/login/CircleJoinUtils.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useOneAtATime } from '../vl_common/utils/useOneAtATime.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './CircleSelectionPage.module.css';
import steps from './steps.module.css';

type Road = 'custom';

/** Into a circle, on whichever road people know one. */
export function CircleSelectionPage() {
  const text = useText();
  const app = useApp();
  const { navigator, overlays } = app;
  const [selected, setSelected] = useState<Road>();
  const [isBusy, during] = useOneAtATime();

  async function joinRelay() {
    const joining = new CircleJoinUtils(app);
    const address = await KnDialog.showInputDialog(overlays, {
      title: text('vl_login.add_relay_title'),
      label: text('vl_login.relay_url_placeholder'),
      initialValue: 'damus',
      confirmText: text('vl_login.join'),
      onConfirm: async (input) => {
        await joining.processJoinCircle(input);
        return true;
      },
    });
    if (address) await navigator.popToRoot();
  }

  return (
    <KnScaffold
      appBar={<KnAppBar />}
      bottomWidget={
        <KnButton.filled
          expanded
          height={Adapt.px(48)}
          onTap={selected && !isBusy ? () => during(joinRelay) : undefined}
        >
          {text('vl_login.connect')}
        </KnButton.filled>
      }
    >
      <div className={steps.content}>
        <header className={steps.header}>
          <KnText.titleLarge textAlign="center">
            {text('vl_login.add_circle_title')}
          </KnText.titleLarge>
          <KnText.bodyMedium textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
            {text('vl_login.join_circle_subtitle')}
          </KnText.bodyMedium>
        </header>
        <OptionCard
          icon="icon_setting_lang"
          title={text('vl_login.custom_relay')}
          subtitle={text('vl_login.custom_relay_desc')}
          isSelected={selected === 'custom'}
          onTap={() => setSelected('custom')}
        />
      </div>
    </KnScaffold>
  );
}

interface OptionCardProps {
  icon: IconName;
  title: string;
  subtitle: string;
  isSelected: boolean;
  onTap: () => void;
}

function OptionCard({ icon, title, subtitle, isSelected, onTap }: OptionCardProps) {
  return (
    <button type="button" className={styles.card} aria-pressed={isSelected} onClick={onTap}>
      <KnIcon icon={icon} size={Adapt.px(28)} />
      <span className={styles.words}>
        <KnText.titleMedium>{title}</KnText.titleMedium>
        <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant} maxLines={2}>
          {subtitle}
        </KnText.bodySmall>
      </span>
      <KnIcon icon="chevron_forward" size={Adapt.px(16)} color={ColorToken.onSurfaceVariant} />
    </button>
  );
}
