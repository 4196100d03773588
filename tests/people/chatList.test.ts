import type { Page } from 'playwright';
import { follow, join, meet, openChat, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { reach } from './reach.ts';
import { signUp } from './signUp.ts';

const rowsIn = (page: Page, list = 'Chats') =>
  page.getByRole('list', { name: list }).getByRole('listitem');
const back = (page: Page) => page.getByRole('button', { name: 'Back' }).last().click();

/** Chooses an action from the menu of the row that has the focus. */
async function choose(page: Page, action: string): Promise<void> {
  await page.keyboard.press('Shift+F10');
  await expect(page.getByRole('menu')).toBeVisible();
  await page.keyboard.type(action.slice(0, 2));
  await expect(page.getByRole('menuitem', { name: action })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('menu')).toBeHidden();
}

test('the list is as people leave it, also after a reload', async ({ person }) => {
  const [ada, ben, cem] = await Promise.all([person(), person(), person()]);
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben'), signUp(cem, 'Cem')]);
  const link = await readInvitation(ada);
  for (const [friend, name] of [
    [ben, 'Ben'],
    [cem, 'Cem'],
  ] as const) {
    await follow(friend, link);
    await write(friend, `1: I am ${name}`);
    await join(ada, name);
    await expect(ada.getByText(`1: I am ${name}`).last()).toBeVisible();
    await back(ada);
  }
  await openChat(ada, 'Cem');
  await ada.getByRole('textbox', { name: 'Message' }).fill('Not yet');
  await back(ada);
  await write(ben, '2: Are you there?');
  await write(ben, '3: Hello?');
  const asLeft = [/Ben.*3: Hello\?2$/, /Cem.*\[Draft\] Not yet$/];
  await expect(rowsIn(ada)).toHaveText(asLeft);
  await ada.reload();
  await expect(rowsIn(ada)).toHaveText(asLeft);

  // From here on with the keyboard alone.
  const cemRow = rowsIn(ada).filter({ hasText: 'Cem' }).getByRole('button');
  const benRow = rowsIn(ada).filter({ hasText: 'Ben' }).getByRole('button');
  await expect(benRow).toHaveAccessibleName(/Hello\? 2 unread$/);
  await reach(cemRow);
  await choose(ada, 'Pin');
  await expect(rowsIn(ada)).toHaveText([/Cem/, /Ben/]);
  await expect(cemRow).toBeFocused();
  await ada.keyboard.press('Tab');
  await choose(ada, 'Mute');
  await expect(benRow).toHaveAccessibleName(/Hello\? Muted$/);
  await choose(ada, 'Archive');
  await expect(rowsIn(ada)).toHaveText([/Cem/]);
  await expect(cemRow).toBeFocused();
  await ada.reload();
  await expect(rowsIn(ada)).toHaveText([/Cem/]);

  await reach(ada.getByRole('button', { name: 'Archived chats' }));
  await ada.keyboard.press('Enter');
  await reach(rowsIn(ada, 'Archived chats').getByRole('button'));
  await choose(ada, 'Unarchive');
  await reach(ada.getByRole('button', { name: 'Back' }));
  await ada.keyboard.press('Enter');
  await expect(rowsIn(ada)).toHaveText([/Cem/, /Ben/]);
  await reach(benRow);
  await choose(ada, 'Delete');
  await ada.getByRole('button', { name: 'Delete for me', exact: true }).press('Enter');
  await ada.getByRole('button', { name: 'Delete', exact: true }).press('Enter');
  await expect(rowsIn(ada)).toHaveText([/Cem/]);
  await expect(cemRow).toBeFocused();
  await ada.keyboard.press('Enter');
  await expect(ada.getByRole('textbox', { name: 'Message' })).toHaveValue('Not yet');
});

test('whoever has archived a chat sees that a friend goes on writing there', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello Ada');
  await back(ada);
  await reach(rowsIn(ada).getByRole('button'));
  await choose(ada, 'Archive');
  const archive = ada.getByRole('button', { name: /^Archived chats/ });
  await expect(archive).toHaveAccessibleName('Archived chats');
  await write(ben, '2: Are you there?');
  await expect(archive).toHaveAccessibleName('Archived chats 1 unread');
  await archive.click();
  await rowsIn(ada, 'Archived chats').getByRole('button').click();
  await expect(ada.getByText('2: Are you there?').last()).toBeVisible();
  await back(ada);
  await back(ada);
  await expect(archive).toHaveAccessibleName('Archived chats');
});
