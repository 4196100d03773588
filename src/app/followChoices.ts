import type { Localized } from '../vl_localizable/Localized.ts';
import { localeTags } from '../vl_localizable/localeTags.ts';
import type { ThemeManager } from '../vl_theme/ThemeManager.ts';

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
  }
  for (const choice of [styleNotifier, textScaleFactorNotifier, localeNotifier]) {
    choice.subscribe(show);
  }
  show();
}
