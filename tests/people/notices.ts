import { type Browser, chromium, type Page } from 'playwright';
import { afterAll } from 'vitest';
import { chromiumOptions } from '../support/chromiumOptions.ts';
import { testWith } from './people.ts';

let browser: Promise<Browser> | undefined;
afterAll(async () => (await browser)?.close());

/** `test` for people who get notices: the small browser of other tests shows none. */
export const testWithNotices = testWith(async (options) => {
  browser ??= chromium.launch(chromiumOptions);
  return (await browser).newContext(options);
});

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
