import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { appOf } from '../../../tests/clients/openChat.ts';
import { openQRCodePage } from './openQRCodePage.tsx';

test('people hear that a scanned code means nothing here', async ({ ann }) => {
  const app = appOf(ann);
  vi.spyOn(app.navigator, 'pushPage').mockResolvedValue('WIFI:S:cafe;;');
  await openQRCodePage(app);
  expect(app.overlays.headsUp.value?.text).toContain('failed_to_process_invite_link');
});
