import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../tests/support/showWidget.tsx';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { NavigatorView } from '../vl_common/navigator/NavigatorView.tsx';
import { VLNavigator } from '../vl_common/navigator/VLNavigator.ts';
import { AppContext, type VLApp } from '../vl_common/VLApp.ts';
import { HomePage } from './HomePage.tsx';

test('when an account turns out not to open, no page of it stays', async () => {
  const { overlays, localized, draw } = await showWidget(null);
  await localized.registerLocale('vl_login');
  const navigator = new VLNavigator(overlays);
  const state = new ValueNotifier({ account: {}, circle: {} });
  const login = { state, remembersAccount: true };
  const lastChats = { shown: new ValueNotifier(undefined) };
  const app = { client: { lastChats, login }, navigator, overlays, localized } as unknown as VLApp;
  let fail = (_reason: Error) => {};
  const launch = new Promise((_, reject) => {
    fail = reject;
  });
  const home = Promise.resolve(() => 'Chats');
  void navigator.pushPage(<HomePage home={home} launch={launch} />, 'noAnimation');
  draw(
    <AppContext value={app}>
      <NavigatorView navigator={navigator} />
    </AppContext>,
  );
  await expect.element(page.getByText('Chats')).toBeVisible();
  void navigator.pushPage('One of the chats');
  await expect.element(page.getByText('One of the chats')).toBeVisible();
  fail(new Error('Wrong key'));
  await expect.element(page.getByRole('button', { name: 'Log in' })).toBeVisible();
  await expect.element(page.getByText('One of the chats')).not.toBeInTheDocument();
});
