import type { Page } from 'playwright';
import { expect } from './people.ts';

/** From the first screen to home, the way most people go: in the circle of the local relay. */
export async function signUp(page: Page, firstName: string): Promise<void> {
  await createAccount(page, firstName);
  await page.getByRole('button', { name: 'Choose a relay' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('button', { name: 'Join', exact: true }).click();
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
}

export async function createAccount(page: Page, firstName: string): Promise<void> {
  await page.getByRole('button', { name: 'Create an account' }).click();
  await page.getByLabel('First name').fill(firstName);
  await page.getByRole('button', { name: 'Next' }).click();
}
