import type { CSSProperties } from 'react';
import { KnPlatformStyle } from '../../../vl_theme/KnPlatformStyle.ts';
import styles from './CommonImage.module.css';
import { Drawing } from './Drawing.tsx';
import { type DrawingName, drawings } from './drawings.ts';
import { type IconName, icons, iconsAlongText, iosIcons } from './images.ts';

interface CommonImageProps {
  name: IconName | DrawingName;
  /** Any CSS length; replaces width and height. */
  size?: string;
  width?: string;
  height?: string;
  /** For icons. Without one they have the colour of what is around them. */
  color?: string;
  /** For drawings. */
  fit?: CSSProperties['objectFit'];
}

/** An icon or a drawing of ours. Screen readers skip it: the text or label around it says what it means. */
export function CommonImage({ name, size, width, height, color, fit }: CommonImageProps) {
  const box = { width: size ?? width, height: size ?? height };
  if (isDrawing(name)) return <Drawing src={drawings[name]} {...box} fit={fit} />;
  const svg = (!KnPlatformStyle.isMaterial && iosIcons[name]) || icons[name];
  const direction = iconsAlongText.has(svg) ? styles.alongText : '';
  return (
    <svg
      aria-hidden="true"
      viewBox="0 -960 960 960"
      className={`${styles.image} ${direction}`}
      style={{ ...box, fill: color }}
    >
      <path d={pathOf(svg)} />
    </svg>
  );
}

function isDrawing(name: string): name is DrawingName {
  return Object.hasOwn(drawings, name);
}

function pathOf(svg: string): string {
  return svg.slice(svg.indexOf(' d="') + 4, svg.lastIndexOf('"'));
}
