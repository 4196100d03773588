import type { Page } from 'playwright';

/** Here every page says that it is visible, also behind another one. */
export async function setVisibility(page: Page, state: DocumentVisibilityState): Promise<void> {
  await page.evaluate((value) => {
    Object.defineProperty(document, 'visibilityState', { configurable: true, value });
    document.dispatchEvent(new Event('visibilitychange'));
  }, state);
}

/** Title and text of each notice that the device shows. */
export function noticesOf(page: Page): Promise<string[][]> {
  return page.evaluate(async () => {
    const notices = await (await navigator.serviceWorker.ready).getNotifications();
    return notices.map(({ title, body }) => [title, body]).sort();
  });
}
