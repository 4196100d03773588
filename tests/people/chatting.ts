import type { Page } from 'playwright';
import { expect } from './people.ts';
import { signUp } from './signUp.ts';

/** Two new people: Ben follows Ada's invitation and writes first, and she joins. */
export async function meet(ada: Page, ben: Page, greeting: string, relay?: string): Promise<void> {
  await Promise.all([signUp(ada, 'Ada', { relay }), signUp(ben, 'Ben', { relay })]);
  await follow(ben, await readInvitation(ada));
  await write(ben, greeting);
  await join(ada, 'Ben');
  await expect(ada.getByText(greeting).last()).toBeVisible(); // an answer stands below what its author has read
}

/** Returns the link that somebody without chats finds on their first page. */
export async function readInvitation(page: Page): Promise<string> {
  await page.getByRole('button', { name: 'Invite friends with a link' }).click();
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  const link = await page.getByText('/sovna/invite?').textContent();
  await page.getByRole('button', { name: 'Cancel', exact: true }).click();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  return link ?? '';
}

/** Follows a link to somebody, and starts the chat with them. */
export async function follow(page: Page, link: string): Promise<void> {
  const { pathname, search } = new URL(link);
  await page.goto(pathname + search);
  await page.getByRole('button', { name: 'Send a message' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
}

export async function openChat(page: Page, name: string): Promise<void> {
  await page.getByRole('listitem').filter({ hasText: name }).getByRole('button').click();
}

export async function join(page: Page, name: string): Promise<void> {
  await openChat(page, name);
  await page.getByRole('button', { name: 'Join', exact: true }).click();
}

export async function startGroup(page: Page, name: string, members: string[]): Promise<void> {
  await chooseMembers(page, members);
  await page.getByLabel('Group name').fill(name);
  await page.getByRole('button', { name: 'Create', exact: true }).click();
}

/** Chooses the members of a new group, up to the page that creates it. */
export async function chooseMembers(page: Page, members: string[]): Promise<void> {
  await page.getByRole('button', { name: 'New message' }).click();
  await page.getByRole('button', { name: 'New group' }).click();
  for (const member of members) {
    await page.getByRole('main').last().getByRole('button', { name: member }).click();
  }
  await page.getByRole('button', { name: 'Next' }).click();
}

export async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill(text);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
}

/** Sends files from the album behind the "+". */
export async function attach(
  page: Page,
  kind: 'Photos' | 'Videos',
  files: Parameters<Page['setInputFiles']>[1],
): Promise<void> {
  await page.getByRole('button', { name: 'Attach' }).click();
  const [album] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('menuitem', { name: kind }).click(),
  ]);
  await album.setFiles(files);
}

/** Expects these texts, and no others that begin with a number, in the order of the screen. */
export async function expectConversation(page: Page, ...texts: string[]): Promise<void> {
  await expect(
    page
      .getByRole('main')
      .last()
      .getByText(/^\d+: /),
  ).toHaveText(texts);
}

/** Returns a person's key as they would find it to send it to somebody. */
export async function readKey(page: Page): Promise<string> {
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('button', { name: /npub1/ }).click();
  await page.getByRole('button', { name: 'Keys', exact: true }).click();
  const key = await page.getByText(/^npub1\w{58}$/).textContent();
  for (let i = 0; i < 2; i++)
    await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await page
    .getByRole('button', { name: 'Close', exact: true })
    .click({ position: { x: 350, y: 400 } });
  return key ?? '';
}

/** Does what a phone does when another app shares something, and what any web page can do. */
export async function handOver(
  page: Page,
  { file, ...texts }: Record<string, string | Buffer>,
): Promise<void> {
  const action = new URL('/share', page.url()).href;
  await page.goto('about:blank');
  await page.evaluate(
    ([action, texts]) => {
      const form = document.createElement('form');
      Object.assign(form, { action, method: 'post', enctype: 'multipart/form-data' });
      for (const [name, value] of Object.entries(texts)) {
        const field = document.createElement('textarea');
        Object.assign(field, { name, value });
        form.append(field);
      }
      form.append(Object.assign(document.createElement('input'), { type: 'file', name: 'photo' }));
      document.body.append(form);
    },
    [action, texts] as const,
  );
  if (file)
    await page
      .locator('input')
      .setInputFiles({ name: 'file', mimeType: 'image/png', buffer: Buffer.from(file) });
  await page.locator('form').evaluate((form: HTMLFormElement) => form.submit());
}
