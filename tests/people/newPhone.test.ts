import type { Page } from 'playwright';
import { expectConversation, join, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { enterByLink } from './signUp.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('somebody who has lost their phone goes on in a new chat, to which the old one leads', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  // Others are in this circle, too, and a test that is tried again finds those of the first time.
  const [adasName, bensName] = [`Ada ${Date.now()}`, `Ben ${Date.now()}`];
  await Promise.all([enterByLink(ada, adasName), enterByLink(ben, bensName)]);
  await startChat(ben, adasName);
  await write(ben, '1: Hello Ada');
  const waiting = ben.getByText('Waiting for an answer');
  await expect(waiting.last()).toBeVisible();
  await join(ada, bensName);
  await expect(waiting).toHaveCount(0);
  await write(ada, '2: Hello Ben');
  await expectConversation(ben, '1: Hello Ada', '2: Hello Ben');
  await button(ada, 'Back').click();
  const key = await readPrivateKey(ada);
  await ada.context().close();

  const newAda = await person();
  await button(newAda, 'I have an account').click();
  await newAda.getByRole('textbox').fill(key);
  await button(newAda, 'Log in').click();
  await newAda.getByRole('button', { name: /^Restore circles/ }).click();
  const notice = newAda.getByRole('alertdialog', { name: 'Your chats don’t come along' });
  await notice.getByRole('button', { name: 'Show my link' }).click();
  await expect(button(newAda, 'Reset invitation')).toBeVisible();
  await button(newAda, 'Back').click();
  await startChat(newAda, bensName);
  await write(newAda, '3: I have a new phone');

  await ben.getByRole('textbox', { name: 'Message' }).fill('4: Congratulations');
  await button(ben, 'Back').click();
  const invitation = `${adasName} invited you`;
  await expect(ben.getByText(invitation)).toBeVisible();
  await join(ben, invitation);
  await expectConversation(ben, '3: I have a new phone');
  await expect(newAda.getByText('Waiting for an answer')).toHaveCount(0);
  await button(ben, 'Back').click();
  await openChat(ben, '[Draft]');
  await button(ben, 'You have a newer chat. Tap to open it.').click();
  await expect(ben.getByRole('textbox', { name: 'Message' })).toHaveValue('4: Congratulations');
  await button(ben, 'Send').click();
  await expectConversation(newAda, '3: I have a new phone', '4: Congratulations');
});

async function startChat(page: Page, name: string): Promise<void> {
  await button(page, 'New message').click();
  await page.getByRole('main').last().getByRole('button', { name }).click();
  await button(page, 'Send a message').click();
  await button(page, 'Continue').click();
}

async function readPrivateKey(page: Page): Promise<string> {
  await button(page, 'Settings').click();
  await page.getByRole('button', { name: /npub1/ }).click();
  await button(page, 'Keys').click();
  await button(page, 'Show private key').click();
  return (await page.getByText(/^nsec1\w+$/).textContent()) ?? '';
}
