/*
 * Leads two people from the first screen to a message that was sent and read, and counts the taps
 * it takes, once for each look. The local tap() does the counting, while type() works without a
 * tap and so insists that the field already has the cursor. Ada's link travels through the
 * clipboard to Ben, which ties the two halves together.
 */
import type { Page } from 'playwright';
import { chooseLook } from './chooseLook.ts';
import { expect, test } from './people.ts';

/**
 * Eight for Ada until she has the link, six for Ben until his message is sent, and three for Ada
 * to read it.
 */
const TAPS = 17;

test.for(['material', 'ios'])(
  'few taps lead two people from the first screen to the first words, in the %s look',
  async (look, { person }) => {
    const [ada, ben] = await Promise.all([person(), person()]);
    for (const page of [ada, ben]) await chooseLook(page, look);
    let taps = 0;
    async function tap(page: Page, ...names: (string | RegExp)[]): Promise<void> {
      for (const name of names) {
        await page.getByRole('button', { name, exact: true }).tap();
        taps += 1;
      }
    }

    await tap(ada, 'Create an account');
    await type(ada, 'First name', 'Ada');
    await tap(ada, 'Next', /^Start without an invitation/, 'Continue', 'Join');
    await ada.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    await tap(ada, 'Invite friends with a link', 'Link', 'Copy link');
    const link = new URL(await ada.evaluate(() => navigator.clipboard.readText()));

    await ben.goto(link.pathname + link.search);
    await expect(ben.getByText('An invitation is waiting for you')).toBeVisible();
    await tap(ben, 'Create an account');
    await type(ben, 'First name', 'Ben');
    await tap(ben, 'Next', 'Join circle', 'Send a message', 'Continue');
    await type(ben, 'Message', 'Hello Ada');
    await tap(ben, 'Send');

    await tap(ada, 'Back');
    await ada.getByRole('listitem').filter({ hasText: 'Ben' }).getByRole('button').tap();
    // Counted by hand, because this button is found through its list item and not by tap().
    taps += 1;
    await tap(ada, 'Join');
    await expect(ada.getByRole('main').last().getByText('Hello Ada')).toBeVisible();
    await expect(ada.getByRole('textbox', { name: 'Message' })).not.toBeFocused(); // she came to read
    expect(taps).toBe(TAPS);
  },
);

/** Types without a tap: the field has the cursor already. */
async function type(page: Page, field: string, text: string): Promise<void> {
  // Keys go to whatever has the focus. Without this check, a field that lost it would make the
  // text vanish elsewhere.
  await expect(page.getByRole('textbox', { name: field })).toBeFocused();
  await page.keyboard.type(text);
}
