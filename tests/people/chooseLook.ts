import type { Page } from 'playwright';

/** Which of the two the whole app has on this phone: said before the app asks. */
export async function chooseLook(page: Page, look: string): Promise<void> {
  await page.addInitScript((chosen) => {
    const set = () => {
      document.documentElement.dataset.look = chosen;
    };
    document.addEventListener('readystatechange', set, { once: true });
  }, look);
  await page.reload();
}
