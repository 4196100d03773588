import type { Page } from 'playwright';
import { inject } from 'vitest';
import { expect } from './people.ts';

/** From the first screen to home, the way most people go: in the circle of the local relay, if `relay` is no other one. */
export async function signUp(
  page: Page,
  firstName: string,
  { photo, relay }: { photo?: Buffer; relay?: string } = {},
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

/** On the page that asks how to join. Without an address: the one that is suggested. */
export async function joinRelay(page: Page, address?: string): Promise<void> {
  await page.getByRole('button', { name: 'Start without an invitation' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  if (address !== undefined) await page.getByLabel('Relay', { exact: true }).fill(address);
  await page.getByRole('button', { name: 'Join', exact: true }).click();
}

/** Into a hosted circle: without a link, the one that tests share. */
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

/** From the album that the page offers. */
export async function choosePhoto(page: Page, buffer: Buffer): Promise<void> {
  const [album] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Photos' }).click(),
  ]);
  await album.setFiles({ name: 'photo.png', mimeType: 'image/png', buffer });
}
