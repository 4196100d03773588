/*
 * Plays through what happens when one account comes to be used on a second device. In both tests
 * the private key is read in the settings of the first page and typed into the login of another,
 * which has a browser context of its own and so shares no storage with the first. The first test
 * closes the old device, so that the friend has to start a new chat; the second keeps both devices
 * and has the friend move between two chats. The messages carry numbers, by which the checks tell
 * what belongs to which chat.
 */
import type { Page } from 'playwright';
import { expectConversation, follow, join, meet, openChat, write } from './chatting.ts';
import { button, expect, test } from './people.ts';
import { enterByLink, joinRelay } from './signUp.ts';

test('friends read that somebody has a new phone, and the old chat leads to the new one', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  // Others are in this circle, too, and a test that is tried again finds those of the first time.
  const [adasName, bensName] = [`Ada ${Date.now()}`, `Ben ${Date.now()}`];
  await Promise.all([enterByLink(ada, adasName), enterByLink(ben, bensName)]);
  await button(ben, 'New message').click();
  await ben.getByRole('main').last().getByRole('button', { name: adasName }).click();
  await button(ben, 'Send a message').click();
  await button(ben, 'Continue').click();
  await write(ben, '1: Hello Ada');
  // A locator looks anew each time it is used, so this one serves for the first chat, for its
  // disappearance and later for the new chat.
  const waiting = ben.getByText('Waiting for an answer');
  await expect(waiting.last()).toBeVisible();
  await join(ada, bensName);
  await expect(waiting).toHaveCount(0);
  await write(ada, '2: Hello Ben');
  await expectConversation(ben, '1: Hello Ada', '2: Hello Ben');
  await button(ada, 'Back').click();
  // The key has to be read before the context is closed, since nothing of this device can be
  // opened afterwards.
  const key = await readPrivateKey(ada);
  await ada.context().close();

  const newAda = await person();
  await logIn(newAda, key);
  await newAda.getByRole('button', { name: /^Restore circles/ }).click();
  const notice = newAda.getByRole('alertdialog', { name: 'Your chats don’t come along' });
  await notice.getByRole('button', { name: 'Show my link' }).click();
  await expect(button(newAda, 'Reset invitation')).toBeVisible();
  await button(newAda, 'Back').click();

  const message = ben.getByRole('textbox', { name: 'Message' });
  // This is typed but not sent: the draft has to turn up in the message box of the new chat.
  await message.fill('3: Congratulations');
  const news = `${adasName} seems to have a new device. To reach them there, start a new chat.`;
  await expect(button(ben, news)).toBeVisible();
  // Leaving the chat and opening it again shows that the button is still there then, not only when
  // the news arrives.
  await button(ben, 'Back').click();
  await openChat(ben, adasName);
  await button(ben, news).click();
  const question = ben.getByRole('alertdialog', { name: 'Start a private chat?' });
  await expect(question).toContainText(news);
  await question.getByRole('button', { name: 'Continue' }).click();
  await expect(waiting).toBeVisible();
  await expect(message).toHaveCount(1); // the old chat is there until the new one covers it
  await expect(message).toHaveValue('3: Congratulations');
  await button(ben, 'Send').click();
  await join(newAda, bensName);
  await expectConversation(newAda, '3: Congratulations'); // an answer stands below what its author has read
  await write(newAda, '4: Thank you');
  await expectConversation(ben, '3: Congratulations', '4: Thank you');
  await button(ben, 'Back').click();
  // The old chat is opened by its last message, because both chats are with the same person.
  await openChat(ben, '2: Hello Ben');
  await button(ben, 'Go to the other chat').click();
  await expectConversation(ben, '3: Congratulations', '4: Thank you');
});

test('friends answer on the phone or laptop from which somebody wrote last', async ({ person }) => {
  const [phone, ben] = await Promise.all([person(), person()]);
  await meet(phone, ben, '1: Hello Ada');
  await write(phone, '2: Hello Ben');
  await button(phone, 'Back').click();
  const key = await readPrivateKey(phone);
  // This leaves the settings but keeps the context with its chat, for the phone writes again
  // further down.
  await phone.goto('/');

  const laptop = await person();
  await logIn(laptop, key);
  await expect(laptop.getByText('To return to a circle')).toBeVisible();
  await joinRelay(laptop);
  await button(laptop, 'Show my link').click();
  await button(laptop, 'Link').click();
  // A plain string also matches a part of the text, so this piece of the address finds the whole
  // link.
  const link = await laptop.getByText('/sovna/invite?').textContent();
  await button(laptop, 'Cancel').click();
  await button(laptop, 'Back').click();
  await follow(ben, link ?? '');
  await write(ben, '3: Is this your laptop?');
  await join(laptop, 'Ben');
  await expectConversation(laptop, '3: Is this your laptop?');
  await write(laptop, '4: Yes');
  await expectConversation(ben, '3: Is this your laptop?', '4: Yes');

  const message = ben.getByRole('textbox', { name: 'Message' });
  const goOn = button(ben, 'Go to the other chat');
  // The draft is written before message 5 and sent after it; the numbers follow the order of
  // sending.
  await message.fill('6: Good');
  await openChat(phone, 'Ben');
  await write(phone, '5: Now I am on the bus');
  await goOn.click();
  await expect(message).toHaveCount(1);
  await expect(message).toHaveValue('6: Good');
  await button(ben, 'Send').click();
  // Messages 3 and 4 are left out here, since they were written in the chat with the laptop.
  await expectConversation(
    phone,
    '1: Hello Ada',
    '2: Hello Ben',
    '5: Now I am on the bus',
    '6: Good',
  );
});

/**
 * The text box is looked up without a name, so the login page may have only one.
 */
async function logIn(page: Page, key: string): Promise<void> {
  await button(page, 'I have an account').click();
  await page.getByRole('textbox').fill(key);
  await button(page, 'Log in').click();
}

/**
 * Has to begin on a page with the settings button, which is why the callers go back from the chat
 * first, and it leaves the page within the settings. The pattern is anchored at both ends, so it
 * finds only an element whose whole text is the key.
 */
async function readPrivateKey(page: Page): Promise<string> {
  await button(page, 'Settings').click();
  await page.getByRole('button', { name: /npub1/ }).click();
  await button(page, 'Keys').click();
  await button(page, 'Show private key').click();
  return (await page.getByText(/^nsec1\w+$/).textContent()) ?? '';
}
