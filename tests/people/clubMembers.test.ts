import type { Page } from 'playwright';
import { inject } from 'vitest';
import { join, startGroup, write } from './chatting.ts';
import { expect, tap, test } from './people.ts';
import { enterByLink } from './signUp.ts';

test('whoever is removed from a circle, leaves it or deletes their account is no longer in its groups', async ({
  person,
}) => {
  const [ada, ben, cem, dan] = await Promise.all([person(), person(), person(), person()]);
  const link = `/sovna/invite?${inject('invitationsToEnd').at(0)}`;
  await enterByLink(ada, 'Ada', link); // the circle belongs to whoever comes first
  await enterByLink(ben, 'Ben', link);
  await enterByLink(cem, 'Cem', link);
  await enterByLink(dan, 'Dan', link);
  await startGroup(ada, 'Team', ['Ben', 'Cem', 'Dan']);
  for (const page of [ben, cem, dan]) {
    await join(page, 'Team');
    await write(page, 'I am here');
  }
  await expect(ada.getByText('I am here')).toHaveCount(3);

  await tap(cem, 'Back', 'Settings', 'Circle settings', 'More', 'Leave circle', 'Leave circle');
  await expect(chatOn(ada).getByText('Cem left the group')).toBeVisible();
  await tap(dan, 'Back', 'Settings', /npub1/, 'Delete account', 'Delete account');
  await expect(chatOn(ada).getByText('Dan left the group')).toBeVisible();

  await tap(ada, 'Back', 'Settings', 'Circle settings');
  await ada.getByRole('button', { name: 'Remove', exact: true }).first().click();
  const question = ada.getByRole('alertdialog');
  await expect(question).toContainText('Ben can no longer use this circle');
  await question.getByRole('button', { name: 'Remove', exact: true }).click();
  await expect(chatOn(ben).getByText('You’re not in this group')).toBeVisible();

  await ben.goto(link);
  await expect(ben.getByText('This invitation doesn’t work')).toBeVisible();
});

const chatOn = (page: Page) => page.getByRole('main').last();
