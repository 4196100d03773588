/*
 * Walks one new account through the settings for theme and text size, and reads the result from
 * the computed style of the root element. A text size that isn't saved has to vanish on going
 * back, while a saved one and the theme have to survive a reload. After the larger text is set,
 * each page on the way is also searched for cut words.
 */
import type { Page } from 'playwright';
import { cutTexts } from './cutTexts.ts';
import { expect, tap, test } from './people.ts';
import { createAccount } from './signUp.ts';

test('people choose how the app looks before they have a circle, and it starts like that', async ({
  person,
}) => {
  const page = await person();
  await page.setViewportSize({ width: 360, height: 640 });
  await createAccount(page, 'Ada');
  await expect(page.getByRole('heading', { name: 'Join a circle' })).toBeVisible();
  await page.reload();
  await tap(page, 'Settings');
  await tap(page, 'Preferences');
  await page.emulateMedia({ colorScheme: 'dark', reducedMotion: 'reduce' });
  await tap(page, 'Theme Automatic (Dark)');
  // Reduced motion stays as it was set above, as only the colour scheme is named here. The label
  // has to follow the system without a reload.
  await page.emulateMedia({ colorScheme: 'light' });
  await expect(page.getByRole('radio', { name: 'Automatic (Light)' })).toBeChecked();
  await page.getByRole('radio', { name: 'Dark', exact: true }).click();
  await page.goBack();

  await tap(page, 'Text size 14');
  const slider = page.getByRole('slider', { name: 'Text size' });
  await slider.focus();
  // Measured before the text grows, to compare with the place afterwards.
  const place = await slider.boundingBox();
  await slider.press('End');
  expect(await look(page)).toEqual({ theme: 'dark', textSize: '25.6px' });
  expect(await slider.boundingBox()).toEqual(place); // a finger may lie on it
  // Leaves without saving: the 25.6px were a preview, and the next look finds 16px again.
  await page.goBack();
  await tap(page, 'Text size 14');
  expect(await look(page)).toEqual({ theme: 'dark', textSize: '16px' });
  await slider.press('End');
  await expectWholeWords(page);
  await tap(page, 'Save');
  await expect(page.getByRole('button', { name: 'Text size 22' })).toBeVisible();
  await expectWholeWords(page);
  await tap(page, 'Theme Dark');
  await expect(page.getByRole('radio', { name: 'Dark', exact: true })).toBeChecked();
  await expectWholeWords(page);

  // Runs in the reloaded page before its own scripts. The callback comes ahead of the first
  // painting, so a theme that is applied later than that would be caught as a wrong first one.
  await page.addInitScript(() => {
    requestAnimationFrame(() => {
      Object.assign(window, { firstTheme: getComputedStyle(document.documentElement).colorScheme });
    });
  });
  await page.reload();
  await tap(page, 'Settings');
  expect(await page.evaluate('firstTheme')).toBe('dark');
  expect(await look(page)).toEqual({ theme: 'dark', textSize: '25.6px' });
  await expectWholeWords(page);
  await tap(page, 'About Sovna');
  await expect(page.getByText(/^\d+\.\d+\.\d+$/)).toBeVisible();
  await expectWholeWords(page);
  // Listens before the tap, since the request could be over by the time the tap returns. The
  // context hears the requests of all its pages, so the terms may open in another one.
  const isOpened = page.context().waitForEvent('request', (one) => one.url().endsWith('/terms'));
  await tap(page, 'Terms of service');
  await isOpened;
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('rate_my_app');
});

/** Taps a button. Of several with that name it is the one on top. */
function look(page: Page) {
  return page.evaluate(() => {
    const { colorScheme: theme, fontSize: textSize } = getComputedStyle(document.documentElement);
    return { theme, textSize };
  });
}

/** Expects that no word is cut, also on a page that is still coming in. */
async function expectWholeWords(page: Page): Promise<void> {
  const cutWords = async () => {
    // Elements can't leave the page as values, so the list stays there behind a handle and only
    // its texts are fetched.
    const texts = await page.evaluateHandle(cutTexts);
    return texts.evaluate((all) => all.map(({ textContent }) => textContent));
  };
  await expect.poll(cutWords).toEqual([]);
}
