import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { signerApps } from '../../dev/localOperator.ts';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { showWidget } from '../../tests/support/showWidget.tsx';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { VLNavigator } from '../vl_common/navigator/VLNavigator.ts';
import { AppContext, type VLApp } from '../vl_common/VLApp.ts';
import './firstPages.ts'; // the page loads it late, and the test has no time for that
import { LoginPage } from './LoginPage.tsx';

test('with a signer app people are in at once, and choose when there are several', async () => {
  const { overlays, localized, draw } = await showWidget(null);
  await localized.registerLocale('vl_login');
  const installed = new Set(['com.aegis.app']);
  const loginWithSigner = vi.fn(async () => true);
  const client = {
    cache: new VLCacheManager(memoryPreferences()),
    host: { signerApps: { isAppInstalled: async (name: string) => installed.has(name) } },
    login: { addObserver: () => () => {}, loginWithSigner, state: { value: {} } },
    needs: { operator: { signerApps, webPages: { privacyPolicy: '/', termsOfService: '/' } } },
  };
  const navigator = new VLNavigator(overlays);
  const app = { client, localized, navigator, overlays } as unknown as VLApp;
  draw(
    <AppContext value={app}>
      <LoginPage isReady={Promise.resolve()} />
    </AppContext>,
  );
  const logIn = () => page.getByRole('button', { name: 'Log in with a signer app' }).click();
  await logIn();
  await vi.waitFor(() => expect(loginWithSigner).toHaveBeenLastCalledWith('nostr_aegis'));
  installed.add('com.greenart7c3.nostrsigner');
  await logIn();
  await page.getByRole('button', { name: 'Amber' }).click();
  await vi.waitFor(() => expect(loginWithSigner).toHaveBeenLastCalledWith('amber'));
});
