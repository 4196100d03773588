/*
 * Puts people before a chat and checks which messages lie on the screen after something has moved
 * or covered them. In the first two tests Ben writes to Ada while she is out of the chat or while
 * he is offline, and a button with the number of unread messages leads her up to them. The third
 * has one person alone with long notes, and checks that an older note stays in view through menus,
 * a dialog and a smaller window. Messages of many short lines serve to push others off the screen.
 */
import { meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';
import { fingerOn } from './talk.ts';

test('whoever comes back to many messages begins where they stopped reading', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  await expect(ada.getByRole('main').last().getByText('Hello Ada')).toBeVisible();
  // Ada has to leave the chat before Ben writes, or his messages would not count as unread. The
  // hidden text field shows that the chat is closed.
  await ada.getByRole('button', { name: 'Back' }).click();
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeHidden();
  for (let i = 1; i <= 40; i++) await write(ben, `Message ${i} of 40`);
  // The last message in the list of chats is awaited here, so that Ada does not open the chat
  // before it has come.
  await expect(ada.getByRole('listitem').filter({ hasText: 'Message 40 of 40' })).toBeVisible();

  await openChat(ada, 'Ben');
  const message = (i: number) =>
    ada.getByRole('main').last().getByText(`Message ${i} of 40`, { exact: true });
  // The chat opens at its end, with message 40 in view, while the button still counts all 40 above
  // as unread.
  await expect(message(40)).toBeInViewport();
  const jump = ada.getByRole('button', { name: 'Unread: 40' });
  await expect(jump).toBeVisible();
  await write(ada, 'Sorry, I was away'); // which would lie under the button
  await expect(jump).toBeHidden();
  await message(20).scrollIntoViewIfNeeded();
  // The button was hidden after Ada wrote. Click waits until it can be seen, so this also checks
  // that scrolling up to message 20 brought it back.
  await jump.click();
  await expect(message(1)).toBeInViewport();
  await expect(jump).toBeHidden();

  // Ben writes first but offline, so his message reaches Ada after her own two and yet takes its
  // place above them.
  await ben.context().setOffline(true);
  await write(ben, 'I am in a tunnel');
  await write(ada, 'Where are you?');
  // 1 + 40 = 41 lines, enough to push what stands before them off the screen.
  await write(ada, `Hello?${'\n…'.repeat(40)}`);
  await ada.getByRole('button', { name: 'Back' }).click();
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeHidden();
  await ben.context().setOffline(false);
  await expect(ada.getByRole('img', { name: '1 unread' })).toBeVisible();
  await openChat(ada, 'Ben');
  const late = ada.getByRole('main').last().getByText('I am in a tunnel');
  // Opening the chat does not show the late message by itself; the button with the count of 1 has
  // to lead there.
  await expect(late).not.toBeInViewport();
  await ada.getByRole('button', { name: 'Unread: 1' }).click();
  await expect(late).toBeInViewport();
});

test('whoever looks at a chat hears of a message that comes late, above the screen', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  await ben.context().setOffline(true);
  await write(ben, 'Who is at home?');
  await write(ada, 'Where are you?');
  await write(ada, `Hello?${'\n…'.repeat(40)}`);
  const late = ada.getByRole('main').last().getByText('Who is at home?');
  // Makes sure that the place of the late message is above the screen before Ben gets his network
  // back. Otherwise it could appear in plain view, and no button would be needed.
  await expect(ada.getByRole('main').last().getByText('Where are you?')).not.toBeInViewport();
  await ben.context().setOffline(false);
  // Ada never left the chat this time. The click waits for the button, and so for the message to
  // arrive.
  await ada.getByRole('button', { name: 'Unread: 1' }).click();
  await expect(late).toBeInViewport();
  await expect(ada.getByRole('button', { name: 'Unread: 1' })).toBeHidden();
});

test('an older message stays on the screen, whatever people do with it', async ({ person }) => {
  const ada = await person();
  await ada.context().grantPermissions(['clipboard-write']); // a browser without windows has nobody to ask
  await signUp(ada, 'Ada');
  await ada.getByRole('button', { name: 'New message' }).click();
  await ada.getByRole('button', { name: 'Note to self' }).click();
  await ada.getByRole('button', { name: 'Continue' }).click();
  // Each note has 1 + 6 = 7 lines, 105 in all, so notes 5 and 15 are far apart.
  for (let i = 1; i <= 15; i++) await write(ada, `Note ${i} of 15${'\n…'.repeat(6)}`);
  const field = ada.getByRole('textbox', { name: 'Message' });
  const note = (i: number) => ada.locator('[data-id]').filter({ hasText: `Note ${i} of 15` });
  // Opens the menu of note 5 with a held finger and taps one entry. The entry has to be visible
  // before the finger leaves, and is tapped after that.
  const choose = async (entry: string) => {
    const leave = await fingerOn(ada, note(5).getByText('Note 5 of 15'));
    await expect(ada.getByRole('menuitem', { name: entry })).toBeVisible();
    await leave();
    await ada.getByRole('menuitem', { name: entry }).tap();
  };

  await note(5).scrollIntoViewIfNeeded();
  await note(5).tap();
  await expect(field).not.toBeFocused();
  await field.tap();
  // A tap on the field leads to the end of the chat, unlike the tap on the note before. Hence the
  // test scrolls back to note 5 afterwards.
  await expect(note(15)).toBeInViewport();
  await note(5).scrollIntoViewIfNeeded();
  await choose('Copy');
  await expect(ada.getByText('Copied')).toBeVisible();
  await expect(note(5)).toBeInViewport();
  await choose('Delete');
  await expect(ada.getByRole('dialog', { name: 'Delete' })).toBeVisible();
  await expect(note(5)).toBeInViewport();
  // Closes the dialog without deleting, since the steps below still need note 5.
  await ada.keyboard.press('Escape');
  const leave = await fingerOn(ada, note(5).getByText('Note 5 of 15'));
  await expect(ada.getByRole('menu')).toBeVisible();
  await leave();
  // A tap beside the menu closes it without choosing anything, and must not move the chat either.
  await ada.touchscreen.tap(20, 780);
  await expect(ada.getByRole('menu')).toBeHidden();
  await expect(note(5)).toBeInViewport();

  await choose('Reply');
  await expect(field).toBeFocused();
  await ada.setViewportSize({ width: 390, height: 480 }); // the keyboard has come
  // In the lower window at least nine tenths of the note that is answered must remain visible, not
  // just an edge of it.
  await expect(note(5)).toBeInViewport({ ratio: 0.9 });
  await write(ada, 'Done');
  // Sending ends the stay at the old note: the chat moves to the new message.
  await expect(ada.locator('[data-id]').filter({ hasText: 'Done' })).toBeInViewport();
});
