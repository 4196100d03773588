import { expect, test, vi } from 'vitest';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { Localized } from '../../vl_localizable/Localized.ts';
import { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';
import { tellFullDevice } from './tellFullDevice.ts';

test('people hear once that their device is full, and again when it is full once more', () => {
  const assets = { paths: [], load: async () => ({}) };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  vi.spyOn(localized, 'text').mockImplementation((key) => key);
  const overlays = new Overlays();
  const state = new ValueNotifier<LoginState>({});
  tellFullDevice(state, overlays, localized);
  const failure = new ValueNotifier<Error | undefined>(undefined);
  state.value = { core: { circle: { database: { failure } } } as never };

  const dialogsAfter = (error?: Error) => {
    failure.value = error;
    return overlays.shown.value.length;
  };
  expect(dialogsAfter(new Error('broke down'))).toBe(0);
  expect(dialogsAfter(new DiskFullError())).toBe(1);
  expect(dialogsAfter(new DiskFullError())).toBe(1);
  expect(dialogsAfter()).toBe(1);
  expect(dialogsAfter(new DiskFullError())).toBe(2);
  state.value = {};
  expect(dialogsAfter()).toBe(2);
  expect(dialogsAfter(new DiskFullError())).toBe(2);
});
