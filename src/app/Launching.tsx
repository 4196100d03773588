import type { ReactNode } from 'react';
import { KnProgressIndicator } from '../vl_common/component/KnProgressIndicator.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import styles from './Launching.module.css';

interface LaunchingProps {
  /** What stands in the middle. Without it people see that they have to wait. */
  children?: ReactNode;
}

/** Shown in the place of a page that is not loaded yet, mostly too short to be seen. */
export function Launching({ children = <KnProgressIndicator.circular /> }: LaunchingProps) {
  return (
    <KnScaffold>
      <div className={styles.launching}>{children}</div>
    </KnScaffold>
  );
}
