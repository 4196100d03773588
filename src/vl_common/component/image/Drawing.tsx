import type { CSSProperties } from 'react';
import styles from './CommonImage.module.css';
import { type DrawingName, drawings } from './drawings.ts';

interface DrawingProps {
  name: DrawingName;
  /** Any CSS length. */
  width?: string;
  height?: string;
  fit?: CSSProperties['objectFit'];
}

/** One of our own pictures, for screens that must not wait until all icons are loaded. */
export function Drawing({ name, width, height, fit }: DrawingProps) {
  const style = { width, height, objectFit: fit };
  return <img src={drawings[name]} alt="" className={styles.image} style={style} />;
}
