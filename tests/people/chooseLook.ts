import type { Page } from 'playwright';

/** Sets which of the two looks the app has on this phone. To be called before the app starts. */
export async function chooseLook(page: Page, look: string): Promise<void> {
  await page.addInitScript((chosen) => {
    const set = () => {
      document.documentElement.dataset.look = chosen;
    };
    document.addEventListener('readystatechange', set, { once: true });
  }, look);
  await page.reload();
}
