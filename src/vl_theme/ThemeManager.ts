import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';

const STYLE_SETTING = 'themeSetting';
const TEXT_SCALE_SETTING = 'APP_FONT_SIZE';

export const ThemeStyle = { system: 'system', light: 'light', dark: 'dark' } as const;
export type ThemeStyle = keyof typeof ThemeStyle;

/** How people want the app to look on this device. */
export class ThemeManager {
  readonly styleNotifier: ValueNotifier<ThemeStyle>;
  /** 1 is the normal text size of the device. */
  readonly textScaleFactorNotifier: ValueNotifier<number>;

  constructor(private readonly cache: VLCacheManager) {
    const style = cache.getForeverData(STYLE_SETTING) || ThemeStyle.system;
    this.styleNotifier = new ValueNotifier(isThemeStyle(style) ? style : ThemeStyle.dark);
    this.textScaleFactorNotifier = new ValueNotifier(this.savedTextScale);
  }

  changeTheme(style: ThemeStyle): void {
    this.styleNotifier.value = style;
    void this.cache.saveForeverData(STYLE_SETTING, style);
  }

  /** Shows all text in this size, until it is saved or the trial ends. */
  tryTextScale(factor: number): void {
    this.textScaleFactorNotifier.value = factor;
  }

  endTextScaleTrial(): void {
    this.textScaleFactorNotifier.value = this.savedTextScale;
  }

  changeTextScale(factor: number): void {
    this.textScaleFactorNotifier.value = factor;
    void this.cache.saveForeverData(TEXT_SCALE_SETTING, factor);
  }

  private get savedTextScale(): number {
    const factor = Number(this.cache.getForeverData(TEXT_SCALE_SETTING, 1));
    return factor > 0 ? factor : 1;
  }
}

function isThemeStyle(value: unknown): value is ThemeStyle {
  return typeof value === 'string' && Object.hasOwn(ThemeStyle, value);
}
