import type { Page } from 'playwright';
import { follow, join, openChat, readInvitation, startGroup, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('of two people with the same name only the one who is named hears of it', async ({
  person,
}) => {
  const [ada, kim, other] = await Promise.all([person(), person(), person()]);
  await Promise.all([signUp(ada, 'Ada'), signUp(kim, 'Kim'), signUp(other, 'Kim')]);
  const link = await readInvitation(ada);
  // One after the other: the first Kim must have a private name before the second one writes, so
  // that "Kim" means one chat in Ada's list.
  for (const [page, greeting] of [
    [kim, 'From school'],
    [other, 'From work'],
  ] as const) {
    await follow(page, link);
    await write(page, greeting);
    await join(ada, 'Kim');
    await callThem(ada, greeting);
  }
  await startGroup(ada, 'Picnic', ['From school', 'From work']);
  for (const page of [kim, other]) {
    await goBack(page);
    await join(page, 'Picnic');
    await goBack(page);
  }

  const field = ada.getByRole('textbox', { name: 'Message' });
  await field.pressSequentially('@');
  await ada.getByRole('button', { name: 'From school' }).click();
  await expect(field).toHaveValue('@Kim ');
  await field.pressSequentially('and @');
  await compose(ada, 'work');
  await ada.getByRole('button', { name: 'From work' }).click();
  await expect(field).toHaveValue('@Kim and @Kim ');
  await compose(ada, 'come');
  await expect(field).toHaveValue('@Kim and @Kim come');
  await field.press('Home');
  for (const _ of '@Kim and ') await field.press('Delete');
  await expect(field).toHaveValue('@Kim come');

  await goBack(ada);
  await expect(ada.getByText('[Draft] @Kim come')).toBeVisible();
  // The context stays open with its storage, so a new page can later find the mention as someone
  // who was away.
  await other.close();
  await ada.reload();
  await openChat(ada, 'Picnic');
  await expect(field).toHaveValue('@Kim come');
  await ada.getByRole('button', { name: 'Send', exact: true }).click();

  const row = (page: Page) => page.getByRole('listitem').filter({ hasText: 'Picnic' });
  await expect(row(kim)).toContainText('@Kim come');
  // The line before has waited for the message, so the missing mark is not just a late one.
  await expect(row(kim)).not.toContainText('Mentioned you');
  const back = await other.context().newPage();
  await back.goto('/');
  await expect(row(back)).toContainText('[Mentioned you] Ada: @Kim come');
  await openChat(back, 'Picnic');
  await back.getByRole('button', { name: '@Kim', exact: true }).click();
  await expect(back.getByRole('heading', { name: 'Profile' })).toBeVisible();
  await goBack(back);
  const picture = { name: 'Ada', exact: true, includeHidden: true };
  // Holding the button for 700 ms is a long press, which puts the name into the field.
  await back.getByRole('main').last().getByRole('button', picture).click({ delay: 700 });
  await expect(back.getByRole('textbox', { name: 'Message' })).toHaveValue('@Ada ');
  await goBack(back);
  await expect(row(back)).not.toContainText('Mentioned you');
});

/** Names the person in the open chat for the user alone, and goes back to all chats. */
async function callThem(page: Page, name: string): Promise<void> {
  await page.getByRole('banner').last().getByRole('button', { name: 'Kim' }).click();
  await page.getByRole('button', { name: /^Private name/ }).click();
  await page.getByRole('textbox').last().fill(name);
  await page.getByRole('button', { name: 'Save' }).click();
  // Two steps back: from the profile to the chat, and from there to the list.
  await goBack(page);
  await goBack(page);
}

async function goBack(page: Page): Promise<void> {
  await page.getByRole('banner').last().getByRole('button', { name: 'Back' }).click();
}

/** Types as the keyboards of phones do: until the next word, the letters still belong to them. */
async function compose(page: Page, text: string): Promise<void> {
  // Playwright's keyboard has no composition, so this speaks the protocol of Chromium. Start and
  // end of the selection are equal, which puts the caret behind the text.
  const session = await page.context().newCDPSession(page);
  const { length } = text;
  await session.send('Input.imeSetComposition', {
    text,
    selectionStart: length,
    selectionEnd: length,
  });
}
