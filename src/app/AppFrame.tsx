import '@fontsource-variable/roboto';
import '../vl_theme/theme.css';
import type { ReactNode } from 'react';
import type { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { OverlaysView } from '../vl_common/component/overlay/OverlaysView.tsx';
import { LocalizedContext } from '../vl_common/utils/useText.ts';
import { ThemeManagerContext } from '../vl_common/utils/useThemeManager.ts';
import type { Localized } from '../vl_localizable/Localized.ts';
import type { ThemeManager } from '../vl_theme/ThemeManager.ts';

interface AppFrameProps {
  localized: Localized;
  themeManager: ThemeManager;
  overlays: Overlays;
  children: ReactNode;
}

/** What every component may ask for, and the layer above all pages. */
export function AppFrame({ localized, themeManager, overlays, children }: AppFrameProps) {
  return (
    <ThemeManagerContext value={themeManager}>
      <LocalizedContext value={localized}>
        <OverlaysView overlays={overlays}>{children}</OverlaysView>
      </LocalizedContext>
    </ThemeManagerContext>
  );
}
