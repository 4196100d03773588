/*
 * Lets two people hold one conversation in Firefox and read it again after a reload. The function
 * given to testWith makes a browser context for each person; the contexts share one browser, which
 * starts when the first person is needed and is closed after the tests.
 */
import type { Browser, Page } from 'playwright';
import { afterAll } from 'vitest';
import { findFirefox } from '../../scripts/browsers.js';
import { attach, expectConversation, meet, openChat, write } from './chatting.ts';
import { expect, testWith } from './people.ts';
import { actAsPeople, startFirefox } from './startFirefox.ts';
import { takePhotos } from './takePhotos.ts';

const path = findFirefox();
let browser: Promise<Browser> | undefined;
afterAll(async () => (await browser)?.close());

const test = testWith(async (options) => {
  // Keeps the promise and not the finished browser, so that two people who are asked for at the
  // same time wait for one start.
  browser ??= startFirefox(path ?? '');
  // Playwright does not support isMobile in Firefox. The value has to stand after the spread to
  // win over the one in options.
  const phone = await (await browser).newContext({ ...options, isMobile: false });
  await phone.addInitScript(actAsPeople);
  return phone;
});

const photos = (page: Page) => page.getByRole('main').last().getByRole('img', { name: '[Photo]' });

test('in Firefox two people meet, write, send a photo, and find all of it after a reload', async ({
  person,
  skip,
}) => {
  if (!path)
    skip('There is no firefox-esr here. Where root runs npm test on Debian, it is installed');
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello Ada');
  await write(ada, '2: Look');
  await attach(ada, 'Photos', await takePhotos(ada, [400]));
  // Ben must have the photo before the pages reload, so that the check below is about what was
  // kept.
  await expect(photos(ben)).toHaveCount(1);
  for (const [page, friend] of [
    [ada, 'Ben'],
    [ben, 'Ada'],
  ] as const) {
    await page.reload();
    await openChat(page, friend);
    await expectConversation(page, '1: Hello Ada', '2: Look');
    // A picture that failed to load would have a natural width of 0; 400 is the width that
    // takePhotos was given.
    await expect(photos(page)).toHaveJSProperty('naturalWidth', 400);
  }
});
