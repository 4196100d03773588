/*
 * Follows a group through renaming, adding and removing while one member is offline, and then
 * through a rename made by an admin who is offline herself. Ada makes all the changes; the other
 * pages show how they arrive. Ben has to go offline after the first message and before the first
 * change, so that he receives everything in one go on his return. Cem's page shows the side of
 * somebody who was removed.
 */
import type { Page } from 'playwright';
import { expectConversation, join, readInvitation, startGroup, write } from './chatting.ts';
import { expect, tap, test } from './people.ts';
import { signUp } from './signUp.ts';

test('whoever was away finds the group as its admin has changed it', async ({ person }) => {
  const [ada, ben, cem, dora] = await Promise.all([person(), person(), person(), person()]);
  await Promise.all([
    signUp(ada, 'Ada'),
    signUp(ben, 'Ben'),
    signUp(cem, 'Cem'),
    signUp(dora, 'Dora'),
  ]);
  // One after another, because all three invitations are opened on Ada's single page.
  for (const other of [ben, cem, dora]) await lookAt(ada, await readInvitation(other));
  await startGroup(ada, 'Trip', ['Ben', 'Cem']);
  for (const page of [ben, cem]) await join(page, 'Trip');
  await write(ada, '1: Hello');
  for (const page of [ben, cem]) await expectConversation(page, '1: Hello');
  await ben.context().setOffline(true);

  await tap(ada, 'Trip');
  // A name of blanks alone is refused with a hint, and the form stays open; hence the Back before
  // the next attempt.
  await rename(ada, '  ');
  await expect(ada.getByText('Enter a group name')).toBeVisible();
  await tap(ada, 'Back');
  // The blanks around the name are dropped, while the tags have to stay as plain text. The Arabic
  // word mixes writing directions within one name.
  await rename(ada, ' <b>رحلة</b> to Rome ');
  const name = '<b>رحلة</b> to Rome';
  await tap(ada, 'Add members', 'Dora', 'Continue');
  await expect(ada.getByText('Members added')).toBeVisible();
  await tap(ada, 'Cem', 'Remove from group', 'Remove member');
  await expect(ada.getByText('Member removed')).toBeVisible();
  await tap(ada, 'Back');
  await join(dora, name);
  await write(dora, '2: It is me');
  await ben.context().setOffline(false);
  for (const page of [ada, ben]) {
    await expectConversation(page, '1: Hello', '2: It is me');
    const lines = page
      .getByRole('main')
      .last()
      .getByText(/group( to .*)?$/);
    // The list fixes number and order of the notices, for Ben too, who was away. Each `.?` allows
    // one more character between quotation mark and name.
    await expect(lines).toHaveText([
      /^Ada renamed the group to “.?<b>رحلة<\/b> to Rome.?”$/,
      'Dora joined the group',
      'Cem is no longer in the group',
    ]);
  }
  for (const page of [ben, dora]) {
    await tap(page, name);
    // Ada, Ben and Cem, plus Dora, minus Cem, makes 3. Neither Ben nor Dora is an admin, so they
    // get no button for adding.
    await expect(page.getByRole('heading', { name: '3 Members' })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Add members' })).toHaveCount(0);
  }

  await expect(cem.getByText('You were removed from the group').last()).toBeVisible();
  await expect(cem.getByRole('textbox')).toHaveCount(0);
  await tap(cem, name, 'Delete', 'Delete');
  await expect(cem.getByText('Your chats appear here')).toBeVisible();

  await ada.context().setOffline(true);
  await tap(ada, name);
  await rename(ada, 'Later');
  await expect(ada.getByText('Your change goes out as soon as it does')).toBeVisible();
  // While Ada is offline, her own screen keeps the old name too; "Later" appears only once the
  // change has gone out.
  await expect(ada.getByRole('button', { name: /^Group name/ })).toContainText(name);
  await ada.context().setOffline(false);
  for (const page of [ada, ben, dora])
    await expect(page.getByRole('main').last()).toContainText('Later');
});

/** Opens an invitation: afterwards its owner can be added to groups. */
async function lookAt(page: Page, link: string): Promise<void> {
  // Only path and query are used, so the page stays on the address it was set up with, whatever
  // host the link names.
  const { pathname, search } = new URL(link);
  await page.goto(pathname + search);
  await expect(page.getByRole('button', { name: 'Send a message' })).toBeVisible();
  await tap(page, 'Back');
}

async function rename(page: Page, name: string): Promise<void> {
  await tap(page, /^Group name/);
  await page.getByRole('textbox').fill(name);
  await tap(page, 'Save');
}

/** Taps buttons. Of several with one name it is the one on top. */
