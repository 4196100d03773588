import { expect, test } from 'vitest';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Localized } from '../vl_localizable/Localized.ts';
import { VLModuleService } from './VLModuleService.ts';

interface Modules {
  vl_chat: { ContactUserInfoPage(user: { pubkey: string }): Promise<string> };
  vl_call: { ring(): void };
}

test('modules reach each other by name, before their texts are there', async () => {
  const assets = {
    paths: ['vl_chat/assets/locale/i18n_en.json'],
    load: async () => ({ send: 'Send' }),
  };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  const service = new VLModuleService<Modules>(localized);
  const isReady = service.registerFeatureModule('vl_chat', {
    ContactUserInfoPage: async ({ pubkey }) => `first ${pubkey}`,
  });
  await service.registerFeatureModule('vl_chat', {
    ContactUserInfoPage: async ({ pubkey }) => `second ${pubkey}`,
  });

  expect(await service.module('vl_chat')?.ContactUserInfoPage({ pubkey: 'ann' })).toBe('first ann');
  expect(service.module('vl_call')?.ring()).toBeUndefined();
  await isReady;
  expect(localized.text('vl_chat.send')).toBe('Send');
});
