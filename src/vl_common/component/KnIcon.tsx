import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { Adapt } from '../utils/Adapt.ts';
import { CommonImage } from './image/CommonImage.tsx';
import type { DrawingName, IconName } from './image/images.ts';

interface KnIconProps {
  /** Without one the place stays empty. */
  icon?: IconName | DrawingName;
  size?: string;
  color?: string;
}

const GENERAL_SIZE = Adapt.px(24);

export function KnIcon({ icon, size = GENERAL_SIZE, color = ColorToken.primary }: KnIconProps) {
  if (!icon)
    return <span style={{ display: 'inline-block', flex: 'none', width: size, height: size }} />;
  return <CommonImage name={icon} size={size} color={color} />;
}
