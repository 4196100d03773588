import { expect, test, vi } from 'vitest';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { Localized } from '../../vl_localizable/Localized.ts';
import { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';
import { tellFullDevice } from './tellFullDevice.ts';

test('people hear once that their device is full, and again when it is full once more', async () => {
  const assets = { paths: [], load: async () => ({}) };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  vi.spyOn(localized, 'text').mockImplementation((key) => key);
  const overlays = new Overlays();
  const state = new ValueNotifier<LoginState>({});
  const folders = ['all'];
  const files = { list: async () => ({ files: [], folders }) };
  const startAnew = vi.fn();
  tellFullDevice(state, overlays, localized, { files, startAnew });
  const failure = new ValueNotifier<Error | undefined>(undefined);
  state.value = { core: { circle: { database: { failure } } } as never };

  const dialogsAfter = async (error?: Error) => {
    failure.value = error;
    await nextTask();
    return overlays.shown.value.length;
  };
  expect(await dialogsAfter(new Error('broke down'))).toBe(0);
  expect(await dialogsAfter(new DiskFullError())).toBe(1);
  expect(await dialogsAfter(new DiskFullError())).toBe(1);
  expect(await dialogsAfter()).toBe(1);
  expect(await dialogsAfter(new DiskFullError())).toBe(2);
  expect(startAnew).not.toHaveBeenCalled();
  expect(await dialogsAfter()).toBe(2);
  folders.pop(); // people have cleared the browser's data
  expect(await dialogsAfter(new DiskFullError())).toBe(2);
  expect(startAnew).toHaveBeenCalledOnce();
  state.value = {};
  expect(await dialogsAfter()).toBe(2);
  expect(await dialogsAfter(new DiskFullError())).toBe(2);
});
