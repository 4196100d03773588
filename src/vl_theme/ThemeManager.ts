import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';

const STYLE_SETTING = 'themeSetting';
const TEXT_SCALE_SETTING = 'APP_FONT_SIZE';

export const ThemeStyle = { system: 'system', light: 'light', dark: 'dark' } as const;
export type ThemeStyle = keyof typeof ThemeStyle;

/** How people want the app to look on this device. */
export class ThemeManager {
  readonly styleNotifier: ValueNotifier<ThemeStyle>;
  /** 1 is the size that the device gives all text. */
  readonly textScaleFactorNotifier: ValueNotifier<number>;

  constructor(private readonly cache: VLCacheManager) {
    const style = cache.getForeverData(STYLE_SETTING, ThemeStyle.system);
    const textScale = Number(cache.getForeverData(TEXT_SCALE_SETTING, 1));
    this.styleNotifier = new ValueNotifier(isThemeStyle(style) ? style : ThemeStyle.dark);
    this.textScaleFactorNotifier = new ValueNotifier(textScale > 0 ? textScale : 1);
  }

  changeTheme(style: ThemeStyle): void {
    this.styleNotifier.value = style;
    void this.cache.saveForeverData(STYLE_SETTING, style);
  }

  changeTextScale(factor: number): void {
    this.textScaleFactorNotifier.value = factor;
    void this.cache.saveForeverData(TEXT_SCALE_SETTING, factor);
  }
}

function isThemeStyle(value: unknown): value is ThemeStyle {
  return typeof value === 'string' && Object.hasOwn(ThemeStyle, value);
}
