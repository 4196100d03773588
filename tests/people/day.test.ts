import type { Locator, Page } from 'playwright';
import { inject } from 'vitest';
import {
  attach,
  expectConversation,
  follow,
  handOver,
  join,
  openChat,
  readInvitation,
  startGroup,
  write,
} from './chatting.ts';
import { noticesOf, setVisibility, testWithNotices as test } from './notices.ts';
import { expect, tap } from './people.ts';
import { signUp } from './signUp.ts';
import { takeFilm } from './takeFilm.ts';
import { takePhotos } from './takePhotos.ts';
import { talk } from './talk.ts';

/** Twelve files on their way at once are much for a machine that does other things, too. */
const UPLOADED = { timeout: 60_000 };

test('four people have a day with it', { timeout: 240_000 }, async ({ person }) => {
  // In the hosted circle, which tests share, people find each other by name.
  const names = ['Ada', 'Ben', 'Cem', 'Dora'].map((name) => `${name}${Date.now() % 10_000}`);
  const [adasName = '', bensName = '', cemsName = '', dorasName = ''] = names;
  const pages = await Promise.all([person(), person(), person(), person()]);
  const [ada, ben, cem, dora] = pages;
  const friends = [ben, cem, dora];

  // They meet.
  await Promise.all(pages.map((page, i) => signUp(page, names[i] ?? '')));
  const link = await readInvitation(ada);
  await Promise.all(
    friends.map(async (page) => {
      await follow(page, link);
      await write(page, '1: It is me');
    }),
  );
  for (const name of [bensName, cemsName, dorasName]) {
    await join(ada, name);
    await write(ada, '2: Welcome');
    await tap(ada, 'Back');
  }

  // One calls another, who writes on meanwhile.
  await tap(ben, 'Video call');
  await tap(ada, 'Accept');
  for (const page of [ada, ben])
    await expect(page.getByRole('dialog').getByText(/^00:\d\d$/)).toBeVisible();
  await tap(ben, 'Back');
  await write(ben, '3: You look well');
  await tap(ada, 'Hang up');
  await expect(chatOn(ben).getByText(/^Duration 00:\d\d$/)).toBeVisible();

  // A group: photos, a voice and a film from three people at once.
  await startGroup(ada, 'Picnic', [bensName, cemsName, dorasName]);
  await Promise.all(
    friends.map(async (page) => {
      await tap(page, 'Back');
      await join(page, 'Picnic');
    }),
  );
  const widths = Array.from({ length: 10 }, (_, i) => 300 + i);
  await Promise.all([
    takePhotos(ben, widths).then((photos) => attach(ben, 'Photos', photos)),
    talk(cem, 1),
    takeFilm(dora, { seconds: 2 }).then((film) => attach(dora, 'Videos', [film])),
  ]);
  for (const page of pages) {
    for (const [name, count] of [
      ['[Photo]', 10],
      ['[Video]', 1],
      ['Play', 1],
    ] as const)
      await expect(chatOn(page).getByRole('button', { name })).toHaveCount(count, UPLOADED);
  }

  // One is named while he is away, and finds the way there and back.
  await tap(ben, 'Back');
  for (let i = 1; i < 13; i++)
    await Promise.all([write(cem, `Who brings cake ${i}?`), write(dora, `I bring cake ${i}`)]);
  // Her own comes after all that she has read.
  for (const last of ['Who brings cake 12?', 'I bring cake 12'])
    await expect(chatOn(ada).getByText(last)).toBeVisible();
  await ada.getByRole('textbox', { name: 'Message' }).pressSequentially(`@${bensName.slice(0, 2)}`);
  await tap(ada, bensName);
  await write(ada, `${await ada.getByRole('textbox', { name: 'Message' }).inputValue()}and you?`);
  await expect(rowOf(ben, 'Picnic')).toContainText('[Mentioned you]');
  await openChat(ben, 'Picnic');
  await tap(ben, /^Unread: \d+\. Go to the first\.$/);
  const newest = chatOn(ben).getByText('and you?');
  await expect(newest).not.toBeInViewport();
  await tap(ben, 'Go to the newest message');
  await expect(newest).toBeInViewport();

  // The group gets another name, and loses somebody.
  await tap(ada, 'Picnic', /^Group name/);
  await ada.getByRole('textbox').last().fill('Picnic on Sunday');
  await tap(ada, 'Save', dorasName, 'Remove from group');
  await expect(question(ada)).toContainText(`${dorasName} can no longer read`);
  await tap(ada, 'Remove member');
  await expect(dora.getByText('You’re not in this group')).toBeVisible();
  await tap(ada, 'Back', 'Back');

  // Somebody does something else, and hears of a message.
  await cem.context().grantPermissions(['notifications']);
  await setVisibility(cem, 'hidden');
  await write(ben, '1: I have a blanket');
  const notice = ['Picnic on Sunday', `${bensName}: 1: I have a blanket`];
  await expect.poll(() => noticesOf(cem)).toEqual([notice]);
  await setVisibility(cem, 'visible');

  // A second circle, in which everything is new, and back.
  await tap(ben, 'Back');
  for (const page of [ada, ben]) {
    await page.goto(`/sovna/invite?${inject('invitation')}`);
    await tap(page, 'Join circle');
    await expect(page.getByRole('banner').getByText('family')).toBeVisible();
  }
  await tap(ben, 'Send a message');
  await chatOn(ben).getByRole('button', { name: adasName }).click();
  await tap(ben, 'Send a message', 'Continue');
  await write(ben, '1: Here, too');
  await join(ada, bensName);
  await expectConversation(ada, '1: Here, too');
  await tap(ben, 'Back', 'Settings', /^127\.0\.0\.1/, 'Switch circle');
  await expect(rowOf(ben, 'Picnic on Sunday')).toBeVisible();

  // Another app has something for the group.
  await handOver(ben, { url: 'https://cake.example/1' });
  await tap(ben, 'Picnic on Sunday');
  await expect(question(ben)).toContainText('Send this to Picnic on Sunday?');
  await tap(ben, 'Send');
  await expect(chatOn(cem).getByText('https://cake.example/1')).toBeVisible();

  // A tunnel.
  await cem.context().setOffline(true);
  await write(cem, '2: I am on the train');
  await cem.context().setOffline(false);
  await expectConversation(ben, '1: I have a blanket', '2: I am on the train');
  const heard = ben.getByRole('log').getByRole('img');
  await expect(heard).toHaveAccessibleName(`${cemsName}: 2: I am on the train`);

  // In the evening it is dark, and one leaves and comes back with the key.
  await tap(cem, 'Back', 'Settings', 'Preferences', /^Theme/);
  await cem.getByRole('radio', { name: 'Dark', exact: true }).click();
  await tap(cem, 'Back', 'Back', /npub1/, 'Log out');
  await cem.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await tap(cem, 'Copy key');
  await expect(question(cem).getByRole('button', { name: 'Copied' })).toBeVisible();
  const key = await cem.evaluate(() => navigator.clipboard.readText());
  await tap(cem, 'Log out', 'I have an account');
  await cem.getByRole('textbox').fill(key);
  await tap(cem, 'Log in');
  await openChat(cem, 'Picnic on Sunday');
  await expectConversation(cem, '1: I have a blanket', '2: I am on the train');
});

const chatOn = (page: Page): Locator => page.getByRole('main').last();
const question = (page: Page): Locator => page.getByRole('alertdialog');
const rowOf = (page: Page, chat: string): Locator =>
  page.getByRole('listitem').filter({ hasText: chat });

/** Taps buttons. Of several with one name it is the one on top. */
