import type { CSSProperties } from 'react';
import { type DrawingName, drawings, type IconName, icons } from './images.ts';

interface CommonImageProps {
  name: IconName | DrawingName;
  /** Any CSS length; replaces width and height. */
  size?: string;
  width?: string;
  height?: string;
  /** For icons only. */
  color?: string;
  fit?: CSSProperties['objectFit'];
}

/** An icon or a drawing of ours. It says nothing to screen readers: what is around it does. */
export function CommonImage({ name, size, width, height, color, fit }: CommonImageProps) {
  const style: CSSProperties = { width: size ?? width, height: size ?? height, flex: 'none' };
  if (isDrawing(name)) {
    return <img src={drawings[name]} alt="" style={{ ...style, objectFit: fit }} />;
  }
  return (
    <svg
      aria-hidden="true"
      viewBox="0 -960 960 960"
      style={{ ...style, fill: color ?? 'currentColor' }}
    >
      <path d={pathOf(icons[name])} />
    </svg>
  );
}

function isDrawing(name: string): name is DrawingName {
  return Object.hasOwn(drawings, name);
}

function pathOf(svg: string): string {
  return svg.slice(svg.indexOf(' d="') + 4, svg.lastIndexOf('"'));
}
