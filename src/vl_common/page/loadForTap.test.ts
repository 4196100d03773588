import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { appOf } from '../../../tests/clients/openChat.ts';
import { loadForTap } from './loadForTap.ts';

test('a page that the browser has lost starts the app anew, but ends no call', async ({ ann }) => {
  const app = appOf(ann);
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('fetch', async () => new Response());
  onTestFinished(() => void vi.unstubAllGlobals());
  const tap = () => loadForTap(app, () => Promise.reject(new TypeError('error loading module')));

  const { isCallOn } = app.client.mediaTurn;
  isCallOn.value = true;
  expect(await tap()).toBeUndefined();
  expect(app.overlays.headsUp.value?.kind).toBe('toast');
  expect(reload).not.toHaveBeenCalled();
  isCallOn.value = false;
  await tap();
  expect(reload).toHaveBeenCalledOnce();
});
