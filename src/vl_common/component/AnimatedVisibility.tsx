import type { ReactNode } from 'react';
import styles from './AnimatedVisibility.module.css';

/** Fades its content in and out. Hidden, it keeps its place and its state, but takes no taps and is not read out. */
export function AnimatedVisibility({
  visible,
  children,
}: {
  visible: boolean;
  children: ReactNode;
}) {
  return <div className={visible ? styles.visible : styles.hidden}>{children}</div>;
}
