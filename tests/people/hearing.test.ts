/*
 * Follows what a screen reader would have to go by: where the focus lies after each step, and the
 * accessible name of the image in the log, which changes with the news. Ben acts and Ada listens,
 * first outside the chat, then in it, then during a call.
 */
import { follow, join, readInvitation, write } from './chatting.ts';
import { expect, tap, test } from './people.ts';
import { signUp } from './signUp.ts';

test('whoever only hears the app knows where they are, who writes and who calls', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  const heard = ada.getByRole('log').getByRole('img');
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben')]);
  await expect(ada.getByRole('heading', { name: 'Chats' })).toBeFocused();
  await follow(ben, await readInvitation(ada));
  await write(ben, 'Hello');
  // Before Ada joins she hears of the invitation, not of the text; “Hello” is read out once she is
  // in.
  await expect(heard).toHaveAccessibleName('Ben invited you to a private chat.');

  await join(ada, 'Ben');
  const title = ada.getByRole('banner').getByRole('button', { name: 'Ben' });
  await expect(title).toBeFocused();
  await expect(heard).toHaveAccessibleName('Ben: Hello');
  await tap(ada, 'Back');
  await ada.getByRole('listitem').getByRole('button', { name: 'Ben' }).click();
  // Opening the chat from the list must move the focus just as joining did.
  await expect(title).toBeFocused();
  await tap(ada, 'Back');
  for (const text of ['one', 'two', 'three', 'four']) await write(ben, text);
  // Four messages in quick succession end in one sentence with their number, so that they do not
  // talk over each other.
  await expect(heard).toHaveAccessibleName('You have 4 new messages');

  await tap(ben, 'Voice call');
  await expect(ada.getByRole('dialog', { name: 'Voice call: Ben' })).toBeFocused();
  await tap(ada, 'Accept');
  // Accept changes what the dialog holds, and the focus must be on the dialog again, not lost with
  // the button that was tapped.
  await expect(ada.getByRole('dialog', { name: 'Voice call: Ben' })).toBeFocused();
});
