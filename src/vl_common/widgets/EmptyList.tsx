import type { ReactNode } from 'react';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { IconName } from '../component/image/images.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { Adapt } from '../utils/Adapt.ts';
import styles from './EmptyList.module.css';

interface EmptyListProps {
  icon: IconName;
  children: string;
  /** A button for what people can do about it. */
  action?: ReactNode;
}

/** Is shown in a list without rows. */
export function EmptyList({ icon, children, action }: EmptyListProps) {
  return (
    <div className={styles.empty}>
      <KnIcon icon={icon} size={Adapt.px(64)} color={ColorToken.onSurfaceVariant} />
      <KnText.bodyLarge textAlign="center">{children}</KnText.bodyLarge>
      {action}
    </div>
  );
}
