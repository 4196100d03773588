import type { ValueNotifier } from './ValueNotifier.ts';

/** Resolves when `isSo` is true for the value, which may be at once. */
export function until<Value>(
  notifier: ValueNotifier<Value>,
  isSo: (value: Value) => boolean,
): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!isSo(notifier.value)) return;
      leave();
      resolve();
    };
    const leave = notifier.subscribe(look);
    look();
  });
}
