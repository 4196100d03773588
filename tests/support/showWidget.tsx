import { type ReactNode, StrictMode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import { AppFrame } from '../../src/app/AppFrame.tsx';
import { assetBundle } from '../../src/app/assetBundle.ts';
import { VLCacheManager } from '../../src/vl_cache_manager/VLCacheManager.ts';
import { Overlays } from '../../src/vl_common/component/overlay/Overlays.ts';
import { Localized } from '../../src/vl_localizable/Localized.ts';
import { memoryPreferences } from './memoryPreferences.ts';

/** Draws a widget as it stands in the app, in English. */
export async function showWidget(widget: ReactNode) {
  const cache = new VLCacheManager(memoryPreferences());
  const localized = new Localized(cache, assetBundle, 'en');
  const modules = ['vl_common', 'vl_chat', 'vl_chat_ui'];
  await Promise.all(modules.map((name) => localized.registerLocale(name)));
  const overlays = new Overlays();
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  onTestFinished(() => {
    root.unmount();
    place.remove();
  });

  function draw(content: ReactNode) {
    flushSync(() =>
      root.render(
        <StrictMode>
          <AppFrame localized={localized} overlays={overlays}>
            {content}
          </AppFrame>
        </StrictMode>,
      ),
    );
  }
  draw(widget);
  return { overlays, localized, draw };
}
