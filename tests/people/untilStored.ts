import type { Page } from 'playwright';

/** Waits until the phone has the whole app: then all of it works without a network. */
export async function untilStored(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const worker = await (await fetch('/serviceWorker.js')).text();
    const files: string[] = JSON.parse(/FILES = (\[.*\]);/.exec(worker)?.[1] ?? '');
    for (const file of files) {
      while (!(await caches.match(file))) await new Promise((resolve) => setTimeout(resolve, 50));
    }
  });
}
