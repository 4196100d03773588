/*
 * Has one person report a message, block whoever wrote it and take that back, all through the
 * app's own buttons. What counts is the effect: a text written after the unblocking has to show up
 * in the chat.
 */
import type { Page } from 'playwright';
import { meet, write } from './chatting.ts';
import { expect, test } from './people.ts';

const conversation = (page: Page) => page.getByRole('main').last();

test('a message can be reported, and whoever wrote it be blocked and heard again', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Rude words');

  const rude = conversation(ada).getByText('Rude words');
  await rude.click({ button: 'right' });
  await ada.getByRole('menuitem', { name: 'Report' }).click();
  await ada.getByRole('button', { name: 'Spam' }).click();
  await expect(rude).toBeHidden();

  await ada.getByRole('button', { name: 'Ben' }).first().click();
  await ada.getByRole('button', { name: 'Block' }).click();
  // The question has a “Block” button of its own. Searching inside the `alertdialog` picks that
  // one.
  await ada.getByRole('alertdialog').getByRole('button', { name: 'Block' }).click();
  await expect(ada.getByRole('button', { name: 'Unblock' })).toBeVisible();
  await ada.getByRole('button', { name: 'Back' }).last().click();
  await ada.getByRole('button', { name: 'Unblock' }).first().click();
  // Ben writes only after this, so that his text cannot fall into the time of the block.
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeVisible();
  await write(ben, 'Hello again');
  await expect(conversation(ada).getByText('Hello again')).toBeVisible();
});
