import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { appOf } from '../../../tests/clients/openChat.ts';
import { askBeforeSharing } from './askBeforeSharing.tsx';

test('people see that many photos are being opened, until they are asked about them', async ({
  ann,
}) => {
  const app = appOf(ann);
  const { headsUp, shown } = app.overlays;
  let open = (_address: string) => {};
  const opening = new Promise<string>((resolve) => {
    open = resolve;
  });
  vi.spyOn(ann.client.host, 'openPicture').mockReturnValue(opening);
  const answer = askBeforeSharing(app, { text: '', films: [], photos: [new File([], 'lake')] });
  expect(headsUp.value?.kind).toBe('loading');
  open('blob:lake');
  await vi.waitUntil(() => shown.value.length);
  expect(headsUp.value).toBeUndefined();
  app.overlays.closeAll();
  expect(await answer).toBe(false);
});
