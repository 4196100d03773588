import { qrCode } from '../support/qrCode.ts';
import { readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('a link leads two people into a chat, which stands in their lists', async ({ person }) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ann, 'Ann', await qrCode('Ann')), signUp(bob, 'Bob')]);
  const link = await readInvitation(bob);

  await ann.getByRole('button', { name: 'Add friends' }).click();
  await ann.getByRole('textbox').fill(link);
  await ann.getByRole('button', { name: 'Next' }).click();
  await ann.getByRole('button', { name: 'Send a message' }).click();
  await ann.getByRole('button', { name: 'Continue' }).click();
  await write(ann, 'Hello Bob');

  const annInList = bob.getByRole('listitem').filter({ hasText: 'Ann' });
  await expect(annInList).toContainText('1');
  await expect(annInList.locator('img[src^="blob:"]')).toBeVisible();
  await annInList.getByRole('button').press('Enter');
  await bob.getByRole('button', { name: 'Join', exact: true }).click();
  await expect(bob.getByRole('main').getByText('Hello Bob')).toBeVisible();
  await write(bob, 'Hello Ann');
  await bob.getByRole('button', { name: 'Back' }).click();
  await expect(annInList.getByRole('button')).toBeFocused();
  await expect(annInList).toContainText('Hello Ann');
  await bob.reload();
  await expect(annInList).toContainText('Hello Ann');

  await annInList.click({ button: 'right' });
  await bob.getByRole('menuitem', { name: 'Archive' }).click();
  await expect(annInList).toBeHidden();
  await bob.getByRole('button', { name: 'Archived chats' }).click();
  await expect(annInList).toBeVisible();
}, 120_000);
