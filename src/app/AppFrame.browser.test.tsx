import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { Localized } from '../vl_localizable/Localized.ts';
import { ThemeManager } from '../vl_theme/ThemeManager.ts';
import { AppFrame } from './AppFrame.tsx';
import { followChoices } from './followChoices.ts';

const FILES: Record<string, unknown> = {
  'vl_common/assets/locale/i18n_en.json': { search: 'Search' },
  'vl_localizable/languages/ar.json': { vl_common: { search: 'بحث' } },
};

function OpenPage() {
  const text = useText();
  return <input placeholder={text('vl_common.search')} />;
}

test('theme, text size and language change at once, and what is open stays open', async () => {
  const cache = new VLCacheManager(memoryPreferences());
  const themeManager = new ThemeManager(cache);
  const assets = { paths: Object.keys(FILES), load: async (path: string) => FILES[path] };
  const localized = new Localized(cache, assets, 'en');
  await localized.registerLocale('vl_common');
  followChoices(themeManager, localized);
  const place = document.body.appendChild(document.createElement('div'));
  createRoot(place).render(
    <AppFrame localized={localized} overlays={new Overlays()}>
      <OpenPage />
    </AppFrame>,
  );
  const field = page.getByRole('textbox');
  await field.fill('half a sen');
  const root = getComputedStyle(document.documentElement);

  themeManager.changeTheme('light');
  await expect.poll(() => root.backgroundColor).toBe('rgb(254, 247, 255)');
  themeManager.changeTheme('dark');
  await expect.poll(() => root.backgroundColor).toBe('rgb(20, 18, 24)');
  themeManager.changeTextScale(1.5);
  await expect.poll(() => root.fontSize).toBe('24px');
  await localized.changeLocale('ar');
  await expect.element(field).toHaveAttribute('placeholder', 'بحث');
  expect([root.direction, document.documentElement.lang]).toEqual(['rtl', 'ar-SA']);
  await expect.element(field).toHaveValue('half a sen');
});
