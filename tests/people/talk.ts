import type { Locator, Page } from 'playwright';
import { expect } from './people.ts';

export const microphone = (page: Page) =>
  page
    .getByRole('main')
    .last()
    .getByRole('button', { name: 'Record a voice message', exact: true })
    .first();

/** Puts a finger on this place. Returns the function that lifts it. */
export async function fingerOn(page: Page, place: Locator) {
  await place.tap({ trial: true }); // once it stands still
  const { x = 0, y = 0, width = 0, height = 0 } = (await place.boundingBox()) ?? {};
  const phone = await page.context().newCDPSession(page);
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await phone.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  return (type: 'touchEnd' | 'touchCancel' = 'touchEnd') =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints: [] });
}

/** Sends a voice message of as many seconds. */
export async function talk(page: Page, seconds: number): Promise<void> {
  const leave = await fingerOn(page, microphone(page));
  await expect(page.getByText(`slide up to cancel (${seconds}.`)).toBeVisible();
  await leave();
}
