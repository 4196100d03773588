import type { IconName } from '../vl_common/component/image/images.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import styles from './CallControlButton.module.css';

interface CallControlButtonProps {
  icon: IconName;
  label: string;
  /** `active` is white, for what is on, and `inactive` is grey. */
  look: 'active' | 'inactive' | 'danger' | 'success';
  /** Without it the button is off. */
  onTap?: (() => void) | undefined;
}

export function CallControlButton({ icon, label, look, onTap }: CallControlButtonProps) {
  return (
    <button
      type="button"
      data-acts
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
