import { useSyncExternalStore } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Redraws the component with each new value. */
export function useNotifier<Value>(notifier: ValueNotifier<Value>): Value {
  return useSyncExternalStore(notifier.subscribe, () => notifier.value);
}
