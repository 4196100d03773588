import { setTimeout } from 'node:timers/promises';
import type { Locator } from 'playwright';
import { meet, openChat } from './chatting.ts';
import { expect, test } from './people.ts';

/** In milliseconds, between two taps of a thumb that is too quick. */
const PAUSES = [50, 200, 400];

test('nothing dangerous happens by a double tap, and its question stays', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello');
  const button = (name: string) => ada.getByRole('button', { name, exact: true }).last();
  const deletion = ada.getByRole('menuitem', { name: 'Delete' });
  const question = ada.getByRole('alertdialog');
  const choice = ada.getByRole('dialog', { name: 'Delete' });

  for (const pause of PAUSES) {
    const greeting = ada.getByRole('main').last().getByText('Hello');
    await greeting.click({ button: 'right' });
    await doubleTap(deletion, pause);
    await leave(choice);
    await expect(greeting).toBeVisible();

    await button('Ben').click();
    await doubleTap(button('Block'), pause);
    await leave(question);
    await expect(button('Block')).toBeVisible();
    await button('Back').click();
    await button('Back').click();

    const row = ada.getByRole('listitem').filter({ hasText: 'Ben' });
    await row.click({ button: 'right' });
    await doubleTap(deletion, pause);
    await doubleTap(choice.getByRole('button', { name: 'Delete for me', exact: true }), pause);
    await leave(question);
    await expect(row).toBeVisible();

    await button('Settings').click();
    await button('Circle settings').click();
    await doubleTap(button('More'), pause);
    await doubleTap(button('Leave circle'), pause);
    await leave(question);
    await button('Back').click();
    await ada.getByRole('button', { name: /npub1/ }).click();
    for (const wayOut of ['Log out', 'Delete account']) {
      await doubleTap(button(wayOut), pause);
      await leave(question);
    }
    for (let step = 0; step < 2; step++) await ada.goBack(); // from the profile, and out of the drawer
    await openChat(ada, 'Ben');
  }
});

async function doubleTap(button: Locator, pause: number): Promise<void> {
  await button.click({ trial: true }); // waits until it stands still, and can be reached
  const box = await button.boundingBox();
  if (!box) throw new Error('The button has gone');
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const { touchscreen } = button.page();
  const first = touchscreen.tap(x, y); // a busy page answers late, and no thumb waits for it
  await setTimeout(pause);
  await Promise.all([first, touchscreen.tap(x, y)]);
}

/** It has outlived the second tap: one that was answered would be on its way out. */
async function leave(question: Locator): Promise<void> {
  await question.getByRole('button').first().click({ trial: true });
  await question.page().keyboard.press('Escape');
  await expect(question).toBeHidden();
}
