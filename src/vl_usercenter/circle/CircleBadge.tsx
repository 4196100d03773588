import { Adapt } from '../../vl_common/utils/Adapt.ts';
import styles from './CircleBadge.module.css';

interface CircleBadgeProps {
  name: string;
  /** Whether the user is in this circle. */
  isCurrent: boolean;
  size?: string;
}

/** Shows the first letter of a circle's name: circles have no pictures. */
export function CircleBadge({ name, isCurrent, size = Adapt.px(40) }: CircleBadgeProps) {
  const [initial = '?'] = name;
  return (
    <span
      aria-hidden
      className={styles.badge}
      data-current={isCurrent || undefined}
      style={{ width: size, height: size, fontSize: `calc(0.4 * ${size})` }}
    >
      {initial.toUpperCase()}
    </span>
  );
}
