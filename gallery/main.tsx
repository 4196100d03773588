import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppFrame } from '../src/app/AppFrame.tsx';
import { startInterface } from '../src/app/startInterface.ts';
import { BrowserPreferences } from '../src/platform/browser/BrowserPreferences.ts';
import { VLCacheManager } from '../src/vl_cache_manager/VLCacheManager.ts';
import { Gallery } from './Gallery.tsx';

const { themeManager, localized, overlays } = await startInterface(
  new VLCacheManager(new BrowserPreferences()),
);
await Promise.all(['vl_chat', 'vl_chat_ui'].map((name) => localized.registerLocale(name)));
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppFrame localized={localized} overlays={overlays}>
      <Gallery themeManager={themeManager} />
    </AppFrame>
  </StrictMode>,
);
