import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { TorPhone } from '../../../tests/support/TorPhone.ts';
import { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { TorNetworkHelper } from '../../vl_common/network/TorNetworkHelper.ts';
import { AppConfigHelper } from '../../vl_common/utils/AppConfigHelper.ts';
import { AppContext, type VLApp } from '../../vl_common/VLApp.ts';
import { AdvancedSettingsPage } from './AdvancedSettingsPage.tsx';

test('people read that Tor has not started, until it has', async () => {
  const { overlays, localized, draw } = await showWidget(null);
  await localized.registerLocale('vl_usercenter');
  const preferences = memoryPreferences();
  const appConfig = new AppConfigHelper(new VLCacheManager(preferences));
  const phone = new TorPhone();
  const tor = new TorNetworkHelper(phone);
  const app = {
    client: { appConfig, tor, host: { tor: phone } },
    overlays,
    localized,
  } as unknown as VLApp;
  draw(
    <AppContext value={app}>
      <AdvancedSettingsPage />
    </AppContext>,
  );
  const useTor = page.getByRole('switch', { name: 'Use Tor' });
  const set = vi.spyOn(preferences, 'set').mockRejectedValueOnce(new Error('No space left'));
  await useTor.click();
  await vi.waitFor(() => expect(set).toHaveBeenCalled());
  await expect.element(useTor).not.toBeChecked();
  await useTor.click();
  await expect.element(useTor).toBeChecked();

  phone.failures.push('No network');
  await tor.initialize().catch(() => {});
  await expect.element(page.getByText('Tor hasn’t started')).toBeVisible();
  await tor.initialize();
  await expect.element(page.getByText('can’t see where you are')).toBeVisible();
});
