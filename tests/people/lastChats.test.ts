/*
 * The test checks that the list of chats is drawn from a stored copy while the database engine is
 * still loading, and that a tap made in that time is carried out later. `putAside` first makes the
 * app write a fresh copy, then `startSlowly` reloads the page and holds back the engine's file
 * while the expectations run.
 */
import type { Page } from 'playwright';
import { withResolvers } from '../../src/platform/threads/withResolvers.ts';
import { qrCode } from '../support/qrCode.ts';
import { follow, join, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

const rowOf = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name });

/** Starts the app again, and keeps the databases from it for as long as the function runs. */
async function startSlowly(page: Page, during: () => Promise<void>): Promise<void> {
  const { promise: isOver, resolve: goOn } = withResolvers();
  // Each request for the file waits here until `goOn` is called, after `during` has finished.
  await page.context().route(/sqlite3.*\.wasm/, async (route) => {
    await isOver;
    await route.continue();
  });
  // The service worker would answer with a stored file.
  await page.evaluate(async () => (await navigator.serviceWorker.ready).unregister());
  await page.reload();
  await during();
  goOn();
}

/** Does what happens when people turn to another app, after deleting what was kept before. */
async function putAside(): Promise<void> {
  const opening = indexedDB.open('secure-store');
  await new Promise((resolve) => opening.addEventListener('success', resolve));
  // Every call opens a new transaction, because IndexedDB ends one by itself as soon as it has
  // nothing left to do.
  const values = () => opening.result.transaction('values', 'readwrite').objectStore('values');
  const isDone = (request: IDBRequest) =>
    new Promise((resolve) => request.addEventListener('success', resolve));
  // With the old entry gone, finding the key again proves that the app has written it since.
  await isDone(values().delete('last_chats'));
  // An own property hides the one that the document inherits, so the app reads "hidden" when the
  // event reaches it.
  Object.defineProperty(document, 'visibilityState', { value: 'hidden' });
  document.dispatchEvent(new Event('visibilitychange'));
  // The app writes in its own time. Until then the result of `getKey` is undefined and the loop
  // asks again.
  for (;;) {
    const reading = values().getKey('last_chats');
    await isDone(reading);
    if (reading.result) break;
  }
  opening.result.close();
}

test('the chats are there before they can be read, and a tap waits until then', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  const photo = await qrCode('Ben');
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben', { photo })]);
  await follow(ben, await readInvitation(ada));
  await write(ben, '1: Hello');
  await join(ada, 'Ben');
  await ada.getByRole('button', { name: 'Back' }).click();
  const bensFace = rowOf(ada, 'Ben').locator('img');
  await expect(bensFace).toBeVisible();
  await expect(rowOf(ada, 'Ben')).toHaveText(/Hello/);
  await ada.context().setOffline(true); // nothing changes any more
  await ada.evaluate(putAside);
  await ada.context().setOffline(false);
  await startSlowly(ada, async () => {
    await expect(rowOf(ada, 'Ben')).toHaveText(/Hello/);
    await expect(bensFace).toBeVisible();
    await expect(ada.getByRole('button', { name: 'New message' })).toBeVisible();
    await expect(ada.getByRole('heading', { name: 'Connecting' })).toBeVisible();
    // The engine is still held back at this tap; the chat is expected only after `startSlowly` has
    // let it go.
    await rowOf(ada, 'Ben').getByRole('button').click();
  });
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeVisible();
  await expect(ada.getByText('1: Hello').last()).toBeVisible();
});
