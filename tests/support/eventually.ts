import { vi } from 'vitest';

/** Waits until the check passes, also on a machine with much else to do. */
export function eventually<Value>(check: () => Value | Promise<Value>): Promise<Value> {
  return vi.waitFor(check, 20_000);
}
