import { useState } from 'react';
import type { RelayAddressInfo } from '../chatcore/circle/hosted/CircleApi.ts';
import { currentUnixTimestampSeconds } from '../nostr/currentUnixTimestampSeconds.ts';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { CircleJoinUtils } from '../vl_common/scheme/CircleJoinUtils.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { listNames } from '../vl_common/utils/listNames.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { BaseAvatarWidget } from '../vl_common/widgets/BaseAvatarWidget.tsx';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './CircleRestorePage.module.css';

interface CircleRestorePageProps {
  circles: readonly RelayAddressInfo[];
  /** Called when people want none of the circles. */
  onSkip: () => void;
}

/** Offers people on a new device the circles that they are in already. */
export function CircleRestorePage({ circles, onSkip }: CircleRestorePageProps) {
  const text = useText();
  const app = useApp();
  const [isBusy, during] = useOneAtATime();
  const [leftOut, setLeftOut] = useState<ReadonlySet<RelayAddressInfo>>(new Set());
  const chosen = circles.filter((circle) => !leftOut.has(circle));

  function toggle(circle: RelayAddressInfo) {
    const others = new Set(leftOut);
    if (!others.delete(circle)) others.add(circle);
    setLeftOut(others);
  }

  /** Joins one circle after the other: the user ends up in the last one. */
  async function restoreAll(): Promise<RelayAddressInfo[]> {
    const joining = new CircleJoinUtils(app);
    const failed: RelayAddressInfo[] = [];
    for (const circle of chosen) {
      try {
        await joining.processJoinCircle(circle.relayUrl, { usePreCheck: false });
      } catch (error) {
        console.error(`Failed to restore circle ${circle.tenantId}:`, error);
        failed.push(circle);
      }
    }
    return failed;
  }

  async function restore() {
    const failed = await VLLoading.during(app.overlays, restoreAll);
    if (failed.length) {
      const names = listNames(failed.map(nameOf), text);
      const content = text('vl_login.restore_failed', { names });
      await KnAlertDialog.show(app.overlays, [KnAlertAction.ok], { content });
    }
    if (failed.length < chosen.length) await app.navigator.popToRoot();
  }

  return (
    <KnScaffold appBar={<KnAppBar />}>
      <div className={styles.page}>
        <header className={styles.header}>
          <span className={styles.sign}>
            <KnIcon icon="cloud" />
          </span>
          <KnText.titleLarge headingLevel={1}>{text('vl_login.welcome_back')}</KnText.titleLarge>
          <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>
            {text('vl_login.found_circles_description', { count: String(circles.length) })}
          </KnText.bodyMedium>
        </header>
        <ul className={styles.circles}>
          {circles.map((circle) => (
            <li key={circle.tenantId}>
              <CircleItem
                circle={circle}
                isChosen={!leftOut.has(circle)}
                onTap={() => toggle(circle)}
              />
            </li>
          ))}
        </ul>
        <footer className={styles.actions}>
          <KnButton.filled
            expanded
            height={Adapt.px(48)}
            onTap={chosen.length && !isBusy ? () => during(restore) : undefined}
          >
            {chosen.length
              ? text('vl_login.restore_circles', { count: String(chosen.length) })
              : text('vl_login.restore_circle')}
          </KnButton.filled>
          <KnButton.text expanded onTap={onSkip}>
            {text('vl_login.skip')}
          </KnButton.text>
        </footer>
      </div>
    </KnScaffold>
  );
}

interface CircleItemProps {
  circle: RelayAddressInfo;
  isChosen: boolean;
  onTap: () => void;
}

function CircleItem({ circle, isChosen, onTap }: CircleItemProps) {
  const name = nameOf(circle);
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className={`${styles.circle} ${isExpired(circle) ? styles.expired : ''}`}
      onClick={onTap}
    >
      <BaseAvatarWidget size={Adapt.px(48)} name={name} defaultImage="icon_group_default" />
      <span className={styles.words}>
        <span className={styles.name}>
          <KnText.titleMedium maxLines={1} dir="auto">
            {name}
          </KnText.titleMedium>
          <StatusBadge circle={circle} />
        </span>
        <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
          {circle.relayUrl}
        </KnText.bodySmall>
      </span>
      <span className={styles.mark}>
        {isChosen && <KnIcon icon="check" size={Adapt.px(16)} color="currentColor" />}
      </span>
    </button>
  );
}

function StatusBadge({ circle }: { circle: RelayAddressInfo }) {
  const text = useText();
  if (isExpired(circle)) {
    return <Badge icon="schedule" label={text('vl_login.expired')} isWarning />;
  }
  const isActive = !['', 'inactive'].includes(circle.subscriptionStatus);
  return isActive && <Badge icon="shield" label="CLOUD" />;
}

function Badge(props: { icon: IconName; label: string; isWarning?: boolean }) {
  const { icon, label, isWarning } = props;
  return (
    <span className={`${styles.badge} ${isWarning ? styles.warning : ''}`}>
      <KnIcon icon={icon} size={Adapt.px(12)} color="currentColor" />
      <KnText.labelSmall>{label}</KnText.labelSmall>
    </span>
  );
}

function nameOf({ tenantName, tenantId }: RelayAddressInfo): string {
  return tenantName || tenantId;
}

function isExpired({ subscriptionStatus, expiresAt = 0 }: RelayAddressInfo): boolean {
  const isOver = expiresAt > 0 && expiresAt < currentUnixTimestampSeconds();
  return subscriptionStatus === 'expired' || isOver;
}
