import { expect, test, vi } from 'vitest';
import { whenNetworkChanges } from './whenNetworkChanges.ts';

test('tells when the device is online again, until the watch ends', () => {
  const run = vi.fn();
  const end = whenNetworkChanges(run);
  window.dispatchEvent(new Event('offline'));
  expect(run).not.toHaveBeenCalled();
  window.dispatchEvent(new Event('online'));
  expect(run).toHaveBeenCalledOnce();
  end();
  window.dispatchEvent(new Event('online'));
  expect(run).toHaveBeenCalledOnce();
});
