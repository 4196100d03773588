import type { ReactNode } from 'react';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { useText } from '../utils/useText.ts';
import styles from './NamedHeader.module.css';

interface NamedHeaderProps {
  picture: ReactNode;
  name: string;
  /** For people who may change the name: a tap on the name does so. */
  rename?: { label: string; onTap: () => void };
}

/** At the top of a page about several people: a circle or a group. */
export function NamedHeader({ picture, name, rename }: NamedHeaderProps) {
  const text = useText();
  const title = (
    <KnText.titleLarge textAlign="center" maxLines={2} dir="auto">
      {name}
    </KnText.titleLarge>
  );
  return (
    <div className={styles.header}>
      {picture}
      {rename ? (
        <button
          type="button"
          className={styles.name}
          aria-label={text('vl_common.colon', { first: rename.label, second: name })}
          onClick={rename.onTap}
        >
          {title}
          <KnIcon icon="edit_note" color={ColorToken.onSurfaceVariant} />
        </button>
      ) : (
        title
      )}
    </div>
  );
}
