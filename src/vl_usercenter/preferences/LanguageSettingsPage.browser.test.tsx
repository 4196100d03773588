import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { followChoices } from '../../app/followChoices.ts';
import { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { LocalizedContext } from '../../vl_common/utils/useText.ts';
import { AppContext, type VLApp } from '../../vl_common/VLApp.ts';
import { Localized } from '../../vl_localizable/Localized.ts';
import { ThemeManager } from '../../vl_theme/ThemeManager.ts';
import { LanguageSettingsPage } from './LanguageSettingsPage.tsx';

const fileOf = (locale: string) => `vl_localizable/languages/${locale}.json`;

test('the tick moves when the texts are there, and stays where they cannot be loaded', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => log.mockRestore());
  let arrive = (_: unknown) => {};
  const files: Record<string, () => Promise<unknown>> = {
    'vl_usercenter/assets/locale/i18n_en.json': async () => ({
      language: 'Language',
      language_not_loaded: 'Couldn’t load',
    }),
    [fileOf('de')]: () => Promise.reject(new Error('No connection')),
    [fileOf('ar')]: () => new Promise((resolve) => (arrive = resolve)),
  };
  const assets = { paths: Object.keys(files), load: async (path: string) => files[path]?.() };
  const cache = new VLCacheManager(memoryPreferences());
  const localized = new Localized(cache, assets, 'en');
  await localized.registerLocale('vl_usercenter');
  followChoices(new ThemeManager(cache), localized);
  onTestFinished(() => localized.changeLocale('en'));

  const { overlays, draw } = await showWidget(null);
  draw(
    <LocalizedContext value={localized}>
      <AppContext value={{ localized, overlays } as VLApp}>
        <LanguageSettingsPage />
      </AppContext>
    </LocalizedContext>,
  );
  const row = (name: string) => page.getByRole('radio', { name });
  await row('Deutsch').click();
  await expect.element(page.getByText('Couldn’t load')).toBeVisible();
  await expect.element(row('English')).toBeChecked();

  await row('عربي').click();
  await expect.element(row('English')).toBeChecked();
  arrive({ vl_usercenter: { language: 'اللغة' } });
  await expect.element(row('عربي')).toBeChecked();
  await expect.element(page.getByRole('heading', { name: 'اللغة' })).toBeVisible();
  expect(document.documentElement.dir).toBe('rtl');
});
