import type { ReactNode } from 'react';
import { passFocusOn } from '../page/passFocusOn.ts';
import styles from './ListRow.module.css';

interface ListRowProps {
  leading?: ReactNode;
  title: ReactNode;
  titleId?: string;
  subtitle?: ReactNode;
  /** In a row that can be tapped it only shows something: it takes no taps of its own. */
  trailing?: ReactNode;
  /** A button of its own, beside the row's. */
  action?: ReactNode;
  onTap?: () => void;
  /** The tap leads to another page. */
  leadsOn?: boolean;
  /** For one of several: whether it is the chosen one. */
  isChosen?: boolean;
  /** For one of those of which several can be chosen. */
  isPressed?: boolean;
}

export function ListRow(props: ListRowProps) {
  const { leading, title, titleId, subtitle, trailing, action } = props;
  const { onTap, leadsOn, isChosen, isPressed } = props;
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
  if (!onTap)
    return (
      <div className={styles.row}>
        {content}
        {action}
      </div>
    );
  const choice = isChosen === undefined ? {} : { role: 'radio', 'aria-checked': isChosen };
  const row = (
    <button
      ref={passFocusOn}
      type="button"
      data-acts={!leadsOn || undefined}
      className={`${styles.tappable} ${leadsOn ? styles.leadingOn : ''}`}
      onClick={onTap}
      aria-pressed={isPressed}
      {...choice}
    >
      {content}
    </button>
  );
  if (!action) return row;
  return (
    <div className={styles.withAction}>
      {row}
      {action}
    </div>
  );
}
