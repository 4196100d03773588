import '@fontsource-variable/roboto';
import '../vl_theme/theme.css';
import { type ReactNode, useLayoutEffect } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { LocalizedContext } from '../vl_common/utils/useText.ts';
import { ThemeManagerContext } from '../vl_common/utils/useThemeManager.ts';
import type { Localized } from '../vl_localizable/Localized.ts';
import { localeTags } from '../vl_localizable/localeTags.ts';
import type { ThemeManager } from '../vl_theme/ThemeManager.ts';

interface AppFrameProps {
  localized: Localized;
  themeManager: ThemeManager;
  children: ReactNode;
}

/** Theme, text size and language around all pages. A change shows at once and leaves the pages as they are. */
export function AppFrame({ localized, themeManager, children }: AppFrameProps) {
  const style = useNotifier(themeManager.styleNotifier);
  const textScale = useNotifier(themeManager.textScaleFactorNotifier);
  const locale = useNotifier(localized.localeNotifier);

  useLayoutEffect(() => {
    const root = document.documentElement;
    root.dataset.theme = style;
    root.style.setProperty('--text-scale', String(textScale));
    root.lang = localeTags[locale];
    root.dir = localized.getTextDirectionForLang();
  }, [style, textScale, locale, localized]);

  return (
    <ThemeManagerContext value={themeManager}>
      <LocalizedContext value={localized}>{children}</LocalizedContext>
    </ThemeManagerContext>
  );
}
