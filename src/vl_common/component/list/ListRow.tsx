import type { ReactNode } from 'react';
import styles from './ListRow.module.css';

interface ListRowProps {
  leading?: ReactNode;
  title: ReactNode;
  titleId?: string;
  subtitle?: ReactNode;
  /** In a row that can be tapped it only shows something: it takes no taps of its own. */
  trailing?: ReactNode;
  onTap?: () => void;
  /** For one of several: whether it is the chosen one. */
  isChosen?: boolean;
  /** For one of those of which several can be chosen. */
  isPressed?: boolean;
}

export function ListRow(props: ListRowProps) {
  const { leading, title, titleId, subtitle, trailing, onTap, isChosen, isPressed } = props;
  const content = (
    <>
      {leading}
      <span className={styles.texts}>
        <span id={titleId} className={styles.title}>
          {title}
        </span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      {trailing && <span className={styles.trailing}>{trailing}</span>}
    </>
  );
  if (!onTap) return <div className={styles.row}>{content}</div>;
  const choice = isChosen === undefined ? {} : { role: 'radio', 'aria-checked': isChosen };
  return (
    <button
      type="button"
      className={styles.tappable}
      onClick={onTap}
      aria-pressed={isPressed}
      {...choice}
    >
      {content}
    </button>
  );
}
