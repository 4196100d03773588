import { inTime } from '../platform/threads/inTime.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { VLNavigator } from '../vl_common/navigator/VLNavigator.ts';
import { Localized } from '../vl_localizable/Localized.ts';
import { languageOf } from '../vl_localizable/languageOf.ts';
import { ThemeManager } from '../vl_theme/ThemeManager.ts';
import { assetBundle } from './assetBundle.ts';
import { followChoices } from './followChoices.ts';

/** In milliseconds. Texts that come later than that take the place of the English ones. */
const PATIENCE = 2000;

/** Makes what all screens stand on, in the theme, text size and language that were chosen. */
export async function startInterface(cache: VLCacheManager) {
  document.documentElement.dataset.look ??= 'material'; // 'ios' turns the whole app into the other look
  const themeManager = new ThemeManager(cache);
  const localized = new Localized(cache, assetBundle, languageOf(window.navigator.language));
  followChoices(themeManager, localized);
  const moduleNames = ['vl_common', 'vl_login'];
  await Promise.all([
    ...moduleNames.map((name) => localized.registerLocale(name)),
    inTime(localized.init(), PATIENCE),
  ]);
  const overlays = new Overlays();
  return { themeManager, localized, overlays, navigator: new VLNavigator(overlays) };
}
