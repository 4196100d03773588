import type { Localized } from '../vl_localizable/Localized.ts';
import { localeTags } from '../vl_localizable/localeTags.ts';
import { KnPlatformStyle } from '../vl_theme/KnPlatformStyle.ts';
import type { ThemeManager, ThemeStyle } from '../vl_theme/ThemeManager.ts';

/** Keeps the document in the theme, text size and language that were chosen. No page is drawn anew for it. */
export function followChoices(themeManager: ThemeManager, localized: Localized): void {
  const { styleNotifier, textScaleFactorNotifier } = themeManager;
  const { localeNotifier } = localized;

  function show(): void {
    const root = document.documentElement;
    root.dataset.theme = styleNotifier.value;
    root.style.setProperty('--text-scale', String(textScaleFactorNotifier.value));
    root.lang = localeTags[localeNotifier.value];
    root.dir = localized.getTextDirectionForLang();
    colorStatusBar(styleNotifier.value);
  }
  for (const choice of [styleNotifier, textScaleFactorNotifier, localeNotifier]) {
    choice.subscribe(show);
  }
  show();
}

/** Of the two colours in index.html the device takes the one whose `media` fits. */
function colorStatusBar(style: ThemeStyle): void {
  for (const meta of document.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]')) {
    if (!KnPlatformStyle.isMaterial) meta.content = meta.id === 'light' ? '#ffffff' : '#000000';
    if (style === 'system') meta.media = `(prefers-color-scheme: ${meta.id})`;
    else meta.media = meta.id === style ? 'all' : 'not all';
  }
}
