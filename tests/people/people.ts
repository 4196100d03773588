import { mkdirSync } from 'node:fs';
import { type Browser, chromium, type Page } from 'playwright';
import { expect as playwrightExpect } from 'playwright/test';
import { test as base, inject } from 'vitest';
import { shiftClock } from './shiftClock.ts';
import { FOLDER, takeTour } from './tour.ts';

const FAILURE_PICTURES = '.dev/failed';
/** Texts that fit on a narrow phone fit everywhere. */
const WIDTH = FOLDER ? 360 : 390;
const PHONE = { viewport: { width: WIDTH, height: 844 }, hasTouch: true, isMobile: true };

/** Tries again on pages and locators until it is true; on plain values it works at once. */
export const expect = playwrightExpect.configure({ timeout: 15_000 });

let browser: Promise<Browser> | undefined;

/**
 * `person()` is somebody with the app open on a phone of their own: database, settings and permissions. Its clock may be
 * ahead by some hours.
 */
export const test = base.extend<{ person: (hoursAhead?: number) => Promise<Page> }>({
  person: async ({ task }, use) => {
    const pages: Page[] = [];
    const faults: string[] = [];
    await use(async (hoursAhead = 0) => {
      const page = await openPhone(task.file.name, hoursAhead, (fault) => faults.push(fault));
      pages.push(page);
      return page;
    });
    if (task.result?.state === 'fail') await takePictures(task.name, pages);
    for (const page of pages) await page.context().close();
    if (faults.length) throw new Error(`Uncaught in the page: ${faults.join('; ')}`);
  },
});

async function openPhone(
  testFile: string,
  hoursAhead: number,
  report: (fault: string) => void,
): Promise<Page> {
  browser ??= chromium.connect(inject('browserUrl'));
  const context = await (await browser).newContext({
    baseURL: inject('appUrl'),
    serviceWorkers: hoursAhead ? 'block' : 'allow',
    ...PHONE,
  });
  context.on('weberror', (fault) => report(String(fault.error())));
  if (hoursAhead) await shiftClock(context, hoursAhead);
  await takeTour(context, testFile);
  const page = await context.newPage();
  await page.goto('/');
  return page;
}

async function takePictures(testName: string, pages: Page[]): Promise<void> {
  mkdirSync(FAILURE_PICTURES, { recursive: true });
  const name = testName.replace(/\W+/g, '-');
  for (const [i, page] of pages.entries()) {
    await page.screenshot({ path: `${FAILURE_PICTURES}/${name}-${i}.png` }).catch(() => {});
  }
}
