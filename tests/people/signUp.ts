import type { Page } from 'playwright';
import { inject } from 'vitest';
import { expect } from './people.ts';

/** Leads somebody new to their chats, the way most people go: in the circle of the local relay, or of this one. */
export async function signUp(
  page: Page,
  firstName: string,
  { photo, relay }: { photo?: Buffer; relay?: string | undefined } = {},
): Promise<void> {
  await createAccount(page, firstName, photo);
  await joinRelay(page, relay);
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
}

export async function createAccount(page: Page, firstName: string, photo?: Buffer): Promise<void> {
  await page.getByRole('button', { name: 'Create an account' }).click();
  if (photo) {
    await page.getByRole('button', { name: 'Choose a photo' }).click();
    await choosePhoto(page, photo);
  }
  await page.getByLabel('First name').fill(firstName);
  await page.getByRole('button', { name: 'Next' }).click();
}

/** Joins a relay on the page that asks how to join: the one that is suggested, if no address is given. */
export async function joinRelay(page: Page, address?: string): Promise<void> {
  await page.getByRole('button', { name: 'Start without an invitation' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  if (address !== undefined) await page.getByLabel('Relay', { exact: true }).fill(address);
  await page.getByRole('button', { name: 'Join', exact: true }).click();
}

/** Enters a hosted circle: the one that tests share, if no link is given. */
export async function enterByLink(
  page: Page,
  name: string,
  link = `/sovna/invite?${inject('invitation')}`,
): Promise<void> {
  await page.goto(link);
  await createAccount(page, name);
  await page.getByRole('button', { name: 'Join circle' }).click();
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
}

/** Chooses a photo from the album that the page offers. */
export async function choosePhoto(page: Page, buffer: Buffer): Promise<void> {
  const [album] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Photos' }).click(),
  ]);
  await album.setFiles({ name: 'photo.png', mimeType: 'image/png', buffer });
}
