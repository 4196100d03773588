import { expect, test, vi } from 'vitest';
import { whenHidden } from './whenHidden.ts';

test('a page that nobody sees any more tells so, until it is no longer asked', () => {
  const run = vi.fn();
  const stop = whenHidden(run);
  const state = vi.spyOn(document, 'visibilityState', 'get');
  const show = (visibility: DocumentVisibilityState) => {
    state.mockReturnValue(visibility);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  show('hidden');
  show('visible');
  expect(run).toHaveBeenCalledOnce();
  stop();
  show('hidden');
  expect(run).toHaveBeenCalledOnce();
});
