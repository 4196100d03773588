import { expect } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { Localized } from '../vl_localizable/Localized.ts';
import { OnboardingController } from './OnboardingController.ts';

const noClient = {} as VLApp['client'];

test('whoever makes an account gets one, also if somebody else is signed in by then', async ({
  ann,
}) => {
  const { client } = ann;
  const { login, ownProfile } = client;
  const other = login.currentPubkey;
  const localized = { text: () => 'Bea' } as unknown as Localized;
  const controller = new OnboardingController({ client, localized });
  await controller.invokeLoginAction();
  const pubkey = login.currentPubkey;
  expect(pubkey).not.toBe(other);
  await controller.invokeLoginAction();
  expect(login.currentPubkey).toBe(pubkey);
  expect(await ownProfile.read(pubkey)).toMatchObject({ name: 'Bea', time: 0 });
});

test.each([
  [`\${firstName} \${lastName}`, 'Éva Kiss', false],
  [`\${lastName} \${firstName}`, 'Kiss Éva', true],
  [`\${lastName}\${firstName}`, 'Kiss Éva', true],
])('where names are written “%s”, somebody is called %s', async (full_name, name, isReversed) => {
  const path = 'vl_login/assets/locale/i18n_en.json';
  const assets = { paths: [path], load: async () => ({ full_name }) };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  await localized.registerLocale('vl_login');
  const controller = new OnboardingController({ client: noClient, localized });
  expect(controller.beginsWithLastName).toBe(isReversed);
  expect(controller.hasValidProfile).toBe(false);
  controller.firstName.value = ' Éva ';
  expect(controller.fullName).toBe('Éva');
  controller.lastName.value = 'Kiss';
  expect(controller.fullName).toBe(name);
  controller.lastName.value = '';
  controller.firstName.value = 'نور';
  expect(controller.fullName).toBe('نور');
});
