import { mkdirSync } from 'node:fs';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright';
import { expect as playwrightExpect } from 'playwright/test';
import { test as base, inject } from 'vitest';
import { FOLDER, takeTour } from './tour.ts';

const FAILURE_PICTURES = '.dev/failed';
/** For pictures the phone is narrow: texts that fit there fit everywhere. */
const WIDTH = FOLDER ? 360 : 390;
export const PHONE = {
  viewport: { width: WIDTH, height: 844 },
  deviceScaleFactor: process.env.PICTURES ? 2 : 1,
  hasTouch: true,
  isMobile: true,
};
/** Without this, pages that slide in would be half on a picture. */
const FOR_PICTURES = FOLDER ? ({ reducedMotion: 'reduce' } as const) : {};

/** Tries again on pages and locators until it is true; on plain values it works at once. Pictures take their time. */
export const expect = playwrightExpect.configure({ timeout: FOLDER ? 120_000 : 15_000 });

type ChangePhone = (phone: BrowserContext) => Promise<void>;
type NewPhone = (options: BrowserContextOptions) => Promise<BrowserContext>;

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });

/** Taps these buttons, one after the other. On pages that lie above each other it is the uppermost one. */
export async function tap(page: Page, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) await button(page, name).last().click();
}

let browser: Promise<Browser> | undefined;

/**
 * `person()` is somebody with the app open on a phone of their own: database, settings and permissions. Before that the
 * phone may be changed, as by `shiftClock`; then all that it loads comes through there, and it has no service worker.
 */
export const test = testWith(async (options) => {
  browser ??= chromium.connect(inject('browserUrl'));
  return (await browser).newContext(options);
});

/** Returns `test` for people with other phones. */
export function testWith(newPhone: NewPhone) {
  return base.extend<{ person: (change?: ChangePhone) => Promise<Page> }>({
    person: async ({ task }, use) => {
      const pages: Page[] = [];
      const faults: string[] = [];
      await use(async (change) => {
        const phone = await newPhone({
          baseURL: inject('appUrl'),
          serviceWorkers: change ? 'block' : 'allow',
          ...PHONE,
          ...FOR_PICTURES,
        });
        phone.on('weberror', (fault) => faults.push(String(fault.error())));
        await change?.(phone);
        await takeTour(phone, task.file.name);
        const page = await phone.newPage();
        pages.push(page);
        await page.goto('/');
        return page;
      });
      if (task.result?.state === 'fail') await takePictures(task.name, pages);
      for (const page of pages) await page.context().close();
      if (faults.length) throw new Error(`Uncaught in the page: ${faults.join('; ')}`);
    },
  });
}

async function takePictures(testName: string, pages: Page[]): Promise<void> {
  mkdirSync(FAILURE_PICTURES, { recursive: true });
  const name = testName.replace(/\W+/g, '-');
  for (const [i, page] of pages.entries()) {
    await page.screenshot({ path: `${FAILURE_PICTURES}/${name}-${i}.png` }).catch(() => {});
  }
}
