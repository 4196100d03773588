import '@fontsource-variable/roboto';
import '../vl_theme/theme.css';
import type { ReactNode } from 'react';
import type { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { OverlaysView } from '../vl_common/component/overlay/OverlaysView.tsx';
import { LocalizedContext } from '../vl_common/utils/useText.ts';
import type { Localized } from '../vl_localizable/Localized.ts';

interface AppFrameProps {
  localized: Localized;
  overlays: Overlays;
  children: ReactNode;
}

/** Holds what every component may ask for, and the layer above all pages. */
export function AppFrame({ localized, overlays, children }: AppFrameProps) {
  return (
    <LocalizedContext value={localized}>
      <OverlaysView overlays={overlays}>{children}</OverlaysView>
    </LocalizedContext>
  );
}
