import type { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './InlineIcon.module.css';
import type { IconName } from './image/images.ts';
import { KnIcon } from './KnIcon.tsx';

interface InlineIconProps {
  icon: IconName;
  color?: ColorToken;
}

/** An icon before the words of a `KnText`. It marks what the app itself says: texts that people write cannot have one. */
export function InlineIcon({ icon, color }: InlineIconProps) {
  return (
    <span className={styles.icon}>
      <KnIcon icon={icon} size="1.1em" color={color ?? 'currentColor'} />
    </span>
  );
}
