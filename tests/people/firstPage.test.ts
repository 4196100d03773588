/*
 * Checks the first page by its lines that read “Ready”: three with a network, two without one,
 * where “Nobody answers” stands as well. A second tab gets a notice for as long as the first has
 * the app.
 */
import { expect, test } from './people.ts';

test('two people find all they need', async ({ person }) => {
  for (const page of await Promise.all([person(), person()])) {
    await expect(page.getByText('Ready')).toHaveCount(3);
  }
});

test('a second tab says where the app is open', async ({ person }) => {
  const first = await person();
  await expect(first.getByText('Ready')).toHaveCount(3);
  const second = await first.context().newPage();
  await second.goto('/');
  await expect(second.getByText('Sovna is open in another tab')).toBeVisible();
  await first.close();
  // Here the second tab is loaded again by hand after the first has closed.
  await second.reload();
  await expect(second.getByText('Ready')).toHaveCount(3);
});

test('the app starts without a network', async ({ person }) => {
  const page = await person();
  // Without an active service worker nothing could answer the reload once the network is off.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.context().setOffline(true);
  await page.reload();
  await expect(page.getByText('Ready')).toHaveCount(2);
  await expect(page.getByText('Nobody answers')).toBeVisible();
});
