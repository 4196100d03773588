import { expectConversation, join, startGroup, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { enterByLink } from './signUp.ts';

test('whoever writes in a group that its admin deletes reads who it was, and keeps their words', async ({
  person,
}) => {
  const [ada, ben, cem] = await Promise.all([person(), person(), person()]);
  await Promise.all([
    enterByLink(ada, 'Anouk'),
    enterByLink(ben, 'Basil'),
    enterByLink(cem, 'Corin'),
  ]);
  await startGroup(ada, 'Picnic', ['Basil', 'Corin']);
  for (const page of [ben, cem]) await join(page, 'Picnic');
  await write(ada, '1: Who brings what?');
  for (const page of [ben, cem]) await expectConversation(page, '1: Who brings what?');
  const field = ben.getByRole('textbox', { name: 'Message' });
  await field.pressSequentially('I could bake the');

  const tap = (name: string) => ada.getByRole('button', { name, exact: true }).last().click();
  for (const name of ['Picnic', 'Delete group', 'Delete group']) await tap(name);
  for (const page of [ben, cem])
    await expect(page.getByRole('alertdialog')).toContainText('Anouk deleted the group “Picnic”');
  await expect(ada.getByRole('alertdialog')).toHaveCount(0);
  await expect(cem.getByRole('alertdialog')).not.toContainText('still writing');
  await ben.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await ben.getByRole('button', { name: 'Copy' }).click();
  await expect(ben.getByText('Copied')).toBeVisible();
  expect(await ben.evaluate(() => navigator.clipboard.readText())).toBe('I could bake the');
  await expect(ben.getByRole('heading', { name: 'Chats' })).toBeVisible();
});
