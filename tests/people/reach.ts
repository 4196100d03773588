import type { Locator } from 'playwright';

/** Moves the focus to a button with the keyboard, along all that comes before it. */
export async function reach(button: Locator): Promise<void> {
  while (!(await button.evaluate((element) => element === document.activeElement)))
    await button.page().keyboard.press('Tab');
}
