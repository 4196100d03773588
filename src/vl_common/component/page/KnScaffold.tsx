import type { ReactNode } from 'react';
import styles from './KnScaffold.module.css';

interface KnScaffoldProps {
  /** A `KnAppBar`. */
  appBar?: ReactNode;
  children: ReactNode;
  /** Lets the content run under the phone's status bar and camera. */
  ignoreSafeArea?: boolean;
  backgroundColor?: string;
  /** Floats at the bottom of the page, like its main button. */
  bottomWidget?: ReactNode;
}

/** The frame of every page. */
export function KnScaffold(props: KnScaffoldProps) {
  const { appBar, children, ignoreSafeArea, backgroundColor, bottomWidget } = props;
  return (
    <div className={styles.page} style={{ backgroundColor }}>
      {appBar}
      <main className={`${styles.body} ${ignoreSafeArea ? '' : styles.safe}`}>{children}</main>
      {bottomWidget && <div className={styles.bottom}>{bottomWidget}</div>}
    </div>
  );
}
