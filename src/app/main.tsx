import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { BrowserPreferences } from '../platform/browser/BrowserPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { OverlaysView } from '../vl_common/component/overlay/OverlaysView.tsx';
import { Localized } from '../vl_localizable/Localized.ts';
import { ThemeManager } from '../vl_theme/ThemeManager.ts';
import { AppFrame } from './AppFrame.tsx';
import { assetBundle } from './assetBundle.ts';
import { browserHost } from './browserHost.ts';
import { Client } from './Client.ts';
import { FirstPage } from './FirstPage.tsx';

// Made here and not in a component, which may be made twice: a second client would find the databases in use.
const client = new Client(browserHost(), JSON.parse(import.meta.env.VITE_OPERATOR));

const cache = new VLCacheManager(new BrowserPreferences());
const deviceLanguage = new Intl.Locale(navigator.language).language;
const localized = new Localized(cache, assetBundle, deviceLanguage);
await localized.registerLocale('vl_common');

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppFrame localized={localized} themeManager={new ThemeManager(cache)}>
      <OverlaysView overlays={new Overlays()}>
        <FirstPage client={client} />
      </OverlaysView>
    </AppFrame>
  </StrictMode>,
);

navigator.storage.persist().catch(console.error);
if (import.meta.env.PROD) {
  navigator.serviceWorker.register('/serviceWorker.js').catch(console.error);
}
