import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPreferences } from '../../../tests/support/memoryPreferences.ts';
import { NIP46ConnectionStatus } from '../../chatcore/remoteSigner/NIP46ConnectionStatus.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { Localized } from '../../vl_localizable/Localized.ts';
import { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';
import { NIP46StatusNotifier } from './NIP46StatusNotifier.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('people hear once that their signer is lost, that it is back, and each time it waits for them', () => {
  const { connecting, connected, disconnected, waitingForSigning } = NIP46ConnectionStatus;
  const assets = { paths: [], load: async () => ({}) };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  vi.spyOn(localized, 'text').mockImplementation((key) => key);
  const overlays = new Overlays();
  const state = new ValueNotifier<LoginState>({});
  new NIP46StatusNotifier(state, overlays, localized);
  const status = new ValueNotifier<NIP46ConnectionStatus>(connecting);
  state.value = { signer: { status } as never };

  const shownAfter = (...changes: NIP46ConnectionStatus[]) => {
    for (const change of changes) status.value = change;
    vi.advanceTimersByTime(500);
    const toast = overlays.headsUp.value?.text;
    const dialogs = overlays.shown.value.filter(({ isOpen }) => isOpen).length;
    vi.advanceTimersByTime(3000);
    expect(overlays.shown.value.some(({ isOpen }) => isOpen)).toBe(false);
    return toast ?? dialogs;
  };
  expect(shownAfter(connected)).toBe(0);
  expect(shownAfter(disconnected, connecting)).toBe('vl_common.signer_connecting');
  expect(shownAfter(disconnected)).toBe(1);
  expect(shownAfter(connecting)).toBe(0);
  expect(shownAfter(disconnected)).toBe(0);
  expect(shownAfter(connected)).toBe('vl_common.signer_connected');
  expect(shownAfter(waitingForSigning)).toBe(1);
  expect(shownAfter(connected)).toBe(0);
  expect(shownAfter(waitingForSigning)).toBe(1);
  state.value = {};
  expect(shownAfter(disconnected)).toBe(0);
});
