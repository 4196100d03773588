import type { CSSProperties } from 'react';
import styles from './CommonImage.module.css';

interface DrawingProps {
  src: string;
  /** Any CSS length. */
  width?: string;
  height?: string;
  fit?: CSSProperties['objectFit'];
}

/** One of our own pictures, for screens that must not wait until all of them are loaded. */
export function Drawing({ src, width, height, fit }: DrawingProps) {
  return (
    <img src={src} alt="" className={styles.image} style={{ width, height, objectFit: fit }} />
  );
}
