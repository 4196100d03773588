import { ColorToken } from './ColorToken.ts';

/** Numbered colours, as tokens. For other modules: nobody here uses them, all screens have `ColorToken`. */
export const ThemeColor = {
  color0: ColorToken.onSurface,
  color60: ColorToken.onSurface,
  color100: ColorToken.onSurfaceVariant,
  color120: ColorToken.onSurfaceVariant,
  color160: 'var(--outline-variant)',
  color180: ColorToken.surfaceContainerHigh,
  color190: ColorToken.surfaceContainer,
  color200: ColorToken.surface,
  gray02: ColorToken.onSurface,
  gray5: ColorToken.surfaceContainerHigh,
  dark02: ColorToken.surface,
  white: ColorToken.white,
  red1: ColorToken.error,
  purple2: ColorToken.sovna,
  gradientMainStart: 'var(--sovna-gradient-start)',
  /** Head and body of a block of code, which is dark in every theme. */
  color170: '#49454f',
  darkColor: '#1d1b20',
} as const;
