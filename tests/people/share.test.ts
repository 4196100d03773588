/*
 * Plays the part of another app that hands texts, links, photos and films to this one. What
 * arrives leads to a choice of chats, then to a question that shows it, and is sent after a yes.
 * The tests follow it through reloads, into a second tab of the same browser and through the
 * making of an account, and check that it is offered no longer than needed.
 */
import type { Page } from 'playwright';
import { qrCode } from '../support/qrCode.ts';
import { handOver, meet } from './chatting.ts';
import { expect, test } from './people.ts';
import { createAccount, joinRelay } from './signUp.ts';
import { takeFilm } from './takeFilm.ts';

const question = (page: Page) => page.getByRole('alertdialog');
const messages = (page: Page, text: string) => page.getByRole('main').last().getByText(text);

test('what another app hands over goes to the chosen chat, once people have seen what it is', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  // Resolves once a service worker is active, so nothing is handed over before there is one.
  await ben.evaluate(() => navigator.serviceWorker.ready);
  // A draft in the very chat that is chosen later: sending the shared text must neither send nor
  // replace it.
  await ben.getByRole('textbox', { name: 'Message' }).fill('Not sent yet');
  await ben.getByRole('button', { name: 'Back' }).click();
  await expect(ben.getByRole('listitem').filter({ hasText: 'Not sent yet' })).toBeVisible();
  await handOver(ben, { title: 'Cake', text: 'Look at this', url: 'https://cake.example/1' });

  // Capitals on purpose: the search has to find Ada whatever the case.
  await ben.getByRole('searchbox').fill('ADA');
  await expect(ben.getByRole('heading', { name: 'Contacts' })).toBeVisible();
  await ben.getByRole('button', { name: 'Ada', exact: true }).click();
  await expect(question(ben)).toContainText('Send this to Ada?');
  await expect(question(ben)).toContainText('Look at this\nhttps://cake.example/1');
  await question(ben).getByRole('button', { name: 'Cancel' }).click();
  await ben.reload(); // nothing is lost before it is sent
  await ben.getByRole('button', { name: 'Ada', exact: true }).click();
  await question(ben).getByRole('button', { name: 'Send' }).click();
  await expect(messages(ben, 'Look at this')).toBeVisible();
  await expect(ben.getByRole('textbox', { name: 'Message' })).toHaveValue('Not sent yet');
  await expect(messages(ada, 'Look at this')).toBeVisible();
  // What was sent is used up, so this start shows the chats and doesn't ask for one again.
  await ben.reload();
  await expect(ben.getByRole('heading', { name: 'Chats' })).toBeVisible();
  const choice = ben.getByRole('heading', { name: 'Choose a chat' });
  await expect(choice).toHaveCount(0);

  // Twelve characters 40,000 times are 480,000, or 840,000 bytes in UTF-8. Percent-encoded in an
  // address they would take more than two million characters, so this checks that long texts get
  // through as well.
  await handOver(ben, { text: 'Война и мир '.repeat(40_000) });
  await expect(choice).toBeVisible();
});

test('shared photos and films reach the tab that has the app open, and nobody else can name them', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  await ben.evaluate(() => navigator.serviceWorker.ready);
  const home = ben.url();
  // A second tab in Ben's context shares its storage and service worker. It does the handing over,
  // while the choice is expected in the first tab.
  const other = await ben.context().newPage();
  await other.goto(home);
  await handOver(other, { file: await qrCode('cake'), text: 'My cake' });
  const choice = ben.getByRole('heading', { name: 'Choose a chat' });
  await expect(choice).toBeVisible();
  await ben.getByRole('button', { name: 'Ada', exact: true }).last().click();
  await expect(question(ben).getByRole('img')).toBeVisible();
  await question(ben).getByRole('button', { name: 'Send' }).click();
  await expect(messages(ada, 'My cake')).toBeVisible();
  // This name is matched as a part, so it finds "[Photo]" but not "[Video]". The locator is used
  // again at the end, where the count must still be 1.
  const photos = ada.getByRole('main').last().getByRole('img', { name: 'Photo' });
  await expect(photos).toHaveCount(1);

  const { buffer: film } = await takeFilm(other, { seconds: 2 });
  // Starts from a fresh page, without the library that making the film has left in the old one.
  await other.goto(home);
  await handOver(other, { file: film });
  await expect(choice).toBeVisible();
  await ben.getByRole('button', { name: 'Ada', exact: true }).last().click();
  await expect(question(ben).getByRole('img', { name: '[Video]' })).toBeVisible();
  await question(ben).getByRole('button', { name: 'Send' }).click();
  await expect(ada.getByRole('main').last().getByRole('img', { name: '[Video]' })).toBeVisible();

  await other.goto(home);
  // Plain text as a file is neither a photo nor a film, so a notice comes in place of the choice.
  await handOver(other, { file: 'Dear diary' });
  await expect(ben.getByText('This file can’t be sent here')).toBeVisible();
  // The inner link has an & of its own. URLSearchParams encodes it, so the whole link arrives as
  // one parameter instead of falling apart into two.
  const link = new URLSearchParams({
    link: 'sovna://shareLinkWithScheme?type=image&path=../../etc/passwd',
  });
  await other.goto(`${home}?${link}`);
  await expect(ben.getByText('This file can’t be sent here')).toBeVisible();
  await expect(choice).toHaveCount(0);
  await expect(photos).toHaveCount(1);
});

test('what is shared before there is an account waits for that and for a circle, but for no chat', async ({
  person,
}) => {
  const page = await person();
  await page.evaluate(() => navigator.serviceWorker.ready);
  // A title alone, without text, address or file, has to be enough to be kept.
  await handOver(page, { title: 'Cake' });
  await createAccount(page, 'Cid');
  await joinRelay(page);
  await expect(page.getByText('There’s no chat to send this to yet.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Add friends' })).toBeVisible();
  // Polled, as the storage may be emptied a little after the notice shows.
  const waitingLinks = () => page.evaluate(() => sessionStorage.length);
  await expect.poll(waitingLinks).toBe(0); // otherwise the next start would say it again
});
