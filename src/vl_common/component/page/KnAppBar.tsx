import { type ReactNode, useContext } from 'react';
import { KnBackButton } from '../button/KnBackButton.tsx';
import { ClosePageContext } from './ClosePageContext.ts';
import styles from './KnAppBar.module.css';

interface KnAppBarProps {
  title?: ReactNode;
  /** In place of the back button, which every page has that can be closed. `false` leaves it out. */
  leading?: ReactNode;
  actions?: ReactNode;
  backgroundColor?: string;
  /** Below the bar's own row, like a search field. */
  bottom?: ReactNode;
}

export function KnAppBar({ title, leading, actions, backgroundColor, bottom }: KnAppBarProps) {
  const closePage = useContext(ClosePageContext);
  const start = leading ?? (closePage && <KnBackButton />);
  return (
    <header className={styles.bar} style={{ backgroundColor }}>
      <div className={styles.row}>
        {start && <div className={title ? styles.leading : styles.wideLeading}>{start}</div>}
        {typeof title === 'string' ? (
          <h1 className={`${styles.title} ${styles.text}`}>{title}</h1>
        ) : (
          <div className={styles.title}>{title}</div>
        )}
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {bottom}
    </header>
  );
}
