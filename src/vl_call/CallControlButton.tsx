import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import styles from './CallControlButton.module.css';

interface CallControlButtonProps {
  icon: IconName;
  label: string;
  /** White is what is on, and grey what is off. */
  look: 'active' | 'inactive' | 'danger' | 'success';
  /** A button without one is off. */
  onTap?: (() => void) | undefined;
}

export function CallControlButton({ icon, label, look, onTap }: CallControlButtonProps) {
  return (
    <button
      type="button"
      className={styles.button}
      aria-disabled={!onTap || undefined}
      onClick={onTap}
    >
      <span className={`${styles.circle} ${styles[onTap ? look : 'inactive']}`}>
        <KnIcon icon={icon} size={Adapt.px(28.8)} color="currentColor" />
      </span>
      <span className={styles.label}>{label}</span>
    </button>
  );
}
