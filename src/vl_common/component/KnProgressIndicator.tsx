import { useText } from '../utils/useText.ts';
import styles from './KnProgressIndicator.module.css';

interface CircularProps {
  /** `Adapt.px(20)` */
  size?: string;
  color?: string;
  /** What is under way, for screen readers, if it is not loading. */
  label?: string;
}

function KnCircularProgressIndicator({ size = '40px', color, label }: CircularProps) {
  const text = useText();
  return (
    <svg
      role="progressbar"
      aria-label={label ?? text('vl_common.loading')}
      className={styles.circular}
      style={{ width: `calc(${size} * 1.2)`, height: `calc(${size} * 1.2)`, color }}
      viewBox="0 0 48 48"
    >
      <circle cx="24" cy="24" r="18" pathLength="100" />
    </svg>
  );
}

/** Shows that the app is working on something. */
export const KnProgressIndicator = { circular: KnCircularProgressIndicator };
