import { type ReactNode, useContext } from 'react';
import { useText } from '../../utils/useText.ts';
import { KnBackButton } from '../button/KnBackButton.tsx';
import { TextButton } from '../button/PushButton.tsx';
import { ClosePageContext } from './ClosePageContext.ts';
import styles from './KnAppBar.module.css';
import { SheetContext } from './SheetContext.ts';

interface KnAppBarProps {
  title?: ReactNode;
  /** Replaces the back button, which every page has that can be closed. With `false` there is none. */
  leading?: ReactNode;
  actions?: ReactNode;
  backgroundColor?: string;
  /** Below the bar's own row, like a search field. */
  bottom?: ReactNode;
}

export function KnAppBar({ title, leading, actions, backgroundColor, bottom }: KnAppBarProps) {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  const isSheet = useContext(SheetContext);
  const done = isSheet && !actions && leading === undefined && (
    <TextButton onTap={() => closePage?.()}>{text('vl_common.complete')}</TextButton>
  );
  const start = leading ?? (closePage && !done && <KnBackButton />);
  const end = actions || done;
  return (
    <header className={styles.bar} style={{ backgroundColor }}>
      <div className={styles.row}>
        {start && <div className={title ? styles.leading : styles.wideLeading}>{start}</div>}
        {typeof title === 'string' ? (
          <h1 className={`${styles.title} ${styles.text}`}>{title}</h1>
        ) : (
          <div className={styles.title}>{title}</div>
        )}
        {end && <div className={styles.actions}>{end}</div>}
      </div>
      {bottom}
    </header>
  );
}
