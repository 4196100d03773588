import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppFrame } from '../src/app/AppFrame.tsx';
import { assetBundle } from '../src/app/assetBundle.ts';
import { BrowserPreferences } from '../src/platform/browser/BrowserPreferences.ts';
import { VLCacheManager } from '../src/vl_cache_manager/VLCacheManager.ts';
import { Overlays } from '../src/vl_common/component/overlay/Overlays.ts';
import { OverlaysView } from '../src/vl_common/component/overlay/OverlaysView.tsx';
import { Localized } from '../src/vl_localizable/Localized.ts';
import { ThemeManager } from '../src/vl_theme/ThemeManager.ts';
import { Gallery } from './Gallery.tsx';

const cache = new VLCacheManager(new BrowserPreferences());
const localized = new Localized(cache, assetBundle, 'en');
await localized.registerLocale('vl_common');

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppFrame localized={localized} themeManager={new ThemeManager(cache)}>
      <OverlaysView overlays={new Overlays()}>
        <Gallery />
      </OverlaysView>
    </AppFrame>
  </StrictMode>,
);
