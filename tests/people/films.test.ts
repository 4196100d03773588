/*
 * Sends films between people, or from a helper to one person, and checks that they arrive, play,
 * survive a lost network and can be saved unchanged. Playing is measured by the position of the
 * page's video element, which has to pass a certain second, and not by how the player looks. The
 * small helpers at the top find films in the chat that is open, and folders made for a test are
 * removed when it ends.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { befriend } from './befriend.ts';
import {
  attach,
  expectConversation,
  join as joinChat,
  meet,
  openChat,
  readKey,
  write,
} from './chatting.ts';
import { expect, test } from './people.ts';
import { enterByLink } from './signUp.ts';
import { takeFilm } from './takeFilm.ts';
import { untilStored } from './untilStored.ts';

const chatOn = (page: Page) => page.getByRole('main').last();
const stillsIn = (page: Page) => chatOn(page).getByRole('img', { name: '[Video]' });
/**
 * The button around a film, which is counted in the test of films that can't be played, where a
 * still picture can't be relied on.
 */
const bubblesIn = (page: Page) => chatOn(page).getByRole('button', { name: '[Video]' });

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'films-'));
  // Registers the cleanup with the running test, so it happens after a failure too. Must be called
  // from inside a test.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

/**
 * Gives 0 while there is no player, so polling can start before it has opened.
 */
const placeIn = (page: Page) =>
  page.evaluate(() => document.querySelector('video')?.currentTime ?? 0);

test('a film that was sent while the app was killed arrives once, plays with one tap, and no server can watch', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  const film = await takeFilm(ada, { seconds: 5 });
  expect(film.buffer.includes('taken at home')).toBe(true);
  // The handler never answers, so the upload hangs until the page is closed in the middle of it.
  await ada.route('**/upload', () => {});
  await attach(ada, 'Videos', [film]);
  await expect(stillsIn(ada)).toBeVisible();
  await ada.close();
  // The new page shares the storage of the closed one but not its route, so this time the upload
  // gets through.
  const back = await ada.context().newPage();
  // Starts listening before Ada returns, as Ben's page may ask for the film as soon as the message
  // is there. It is awaited further down.
  const asked = ben.waitForRequest((request) => 'range' in request.headers());
  await back.goto('/');
  await openChat(back, 'Ben');
  await expect(stillsIn(ben)).toHaveCount(1);
  // Asks without a range and so gets the whole file as the server keeps it.
  const onServer = await (await fetch((await asked).url())).bytes();
  // For a film of 1000 bytes the server has to hold 1016. The letters 'ftyp', which mark an MP4
  // file, must not be found in it.
  expect(onServer.length).toBe(film.buffer.length + 16);
  expect(Buffer.from(onServer).includes('ftyp')).toBe(false);

  for (const page of [ben, back]) {
    await stillsIn(page).tap();
    await expect.poll(() => placeIn(page)).toBeGreaterThan(0.5);
  }
  // Waiting begins together with the click, or the download could start unnoticed.
  const [saved] = await Promise.all([
    ben.waitForEvent('download'),
    ben.getByRole('button', { name: 'Save video' }).click(),
  ]);
  expect(saved.suggestedFilename()).toBe('video.mp4');
  await ben.getByRole('button', { name: 'Close' }).click();
  await expect(stillsIn(ben)).toHaveCount(1);
});

test('a film waits while somebody calls, and does not hide who it is in full screen', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  // Twenty seconds, so that the film is still running when the call comes in.
  await attach(ada, 'Videos', [await takeFilm(ada, { seconds: 20 })]);
  await stillsIn(ben).tap();
  await expect.poll(() => placeIn(ben)).toBeGreaterThan(0.5);
  await ben.getByRole('button', { name: 'Full screen' }).click();
  await ada.getByRole('button', { name: 'Voice call' }).click();
  // A trial checks that the button could be clicked, which fails if the film covers it, but
  // doesn't accept the call.
  await ben.getByRole('button', { name: 'Accept' }).click({ trial: true });
  const isResting = () =>
    ben.evaluate(() => {
      const player = document.querySelector('video');
      // A film that has ended is paused as well, so that case is ruled out. Without a player the
      // result is undefined and the poll goes on.
      return player?.paused && !player.ended;
    });
  await expect.poll(isResting).toBe(true);
});

test('in a hosted circle a film plays in parts, too', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await Promise.all([enterByLink(ada, 'Ada'), enterByLink(ben, 'Ben')]);
  await ben.getByRole('button', { name: 'New message' }).click();
  await ben.getByRole('searchbox').fill(await readKey(ada));
  await ben.getByRole('main').last().getByRole('button', { name: 'Ada' }).click();
  await ben.getByRole('button', { name: 'Send a message' }).click();
  await ben.getByRole('button', { name: 'Continue' }).click();
  await write(ben, '1: Hello');
  await joinChat(ada, 'Ben');
  await attach(ben, 'Videos', [await takeFilm(ben, { seconds: 5 })]);
  await stillsIn(ada).tap();
  await expect.poll(() => placeIn(ada)).toBeGreaterThan(0.5);
  const address = await ada.evaluate(() => document.querySelector('video')?.src);
  expect(address).toContain('/opened/');
});

test('a film stands still without a network, and goes on from there', async ({ person }) => {
  const ada = await person();
  const { sendFilm } = await befriend(ada);
  await untilStored(ada);
  // Forty seconds at 8 million bits each come to about 40 MB. That is meant to be too much to have
  // arrived by the time the network goes away again.
  const film = await takeFilm(ada, { seconds: 40, bitrate: 8e6 });
  await sendFilm(Uint8Array.from(film.buffer));
  await expect(stillsIn(ada)).toBeVisible();
  await ada.context().setOffline(true);
  await stillsIn(ada).tap();
  await expect(ada.getByText('Couldn’t load the video')).toBeVisible();
  await ada.context().setOffline(false);
  // Nobody taps again: the film has to start by itself once the network is back.
  await expect.poll(() => placeIn(ada)).toBeGreaterThan(0.5);
  await ada.context().setOffline(true);
  // Jumps to a place that hasn't been loaded yet, so the player needs the network right away.
  await ada.getByRole('slider').fill('30');
  const fault = () => ada.evaluate(() => document.querySelector('video')?.error?.code);
  // Code 2 is MEDIA_ERR_NETWORK: loading broke off, which is different from a film that can't be
  // decoded.
  await expect.poll(fault).toBe(2);
  await expect(ada.getByRole('progressbar')).toBeVisible();
  await ada.context().setOffline(false);
  // Proves that it goes on from second 30. From the beginning it would take half a minute to get
  // here.
  await expect.poll(() => placeIn(ada)).toBeGreaterThan(30.5);
});

test('a film that was watched plays again without a network, and can be saved', async ({
  person,
}) => {
  const ada = await person();
  const { sendFilm } = await befriend(ada);
  await untilStored(ada);
  const { buffer } = await takeFilm(ada, { seconds: 5 });
  await sendFilm(Uint8Array.from(buffer));
  const watch = async () => {
    await stillsIn(ada).tap();
    // Waits for the very end, so that the film has been played in full before the network is taken
    // away.
    await expect.poll(() => ada.evaluate(() => document.querySelector('video')?.ended)).toBe(true);
  };
  await watch();
  await ada.getByRole('button', { name: 'Close' }).click();
  await ada.context().setOffline(true);
  // Clears the page's memory while offline, so the app and the film have to come from what the
  // browser has stored.
  await ada.reload();
  await openChat(ada, 'Ben');
  await watch();
  const [saved] = await Promise.all([
    ada.waitForEvent('download'),
    ada.getByRole('button', { name: 'Save video' }).click(),
  ]);
  const copy = join(newFolder(), 'copy.mp4');
  await saved.saveAs(copy);
  expect(readFileSync(copy).equals(buffer)).toBe(true);
});

test('what this device cannot play can be saved, and what is no film says so', async ({
  person,
}) => {
  const ada = await person();
  const { sendFilm } = await befriend(ada);
  const { buffer } = await takeFilm(ada, { seconds: 2 });
  const foreign = Uint8Array.from(buffer);
  // Replaces the name of the codec with an unknown one of the same length, so nothing in the file
  // moves. Uint8Array.from has made a copy, and the second case still gets the intact film.
  foreign.set(Buffer.from('xyz1'), buffer.lastIndexOf('avc1'));
  const cases = [
    { film: foreign, words: 'This device can’t play this video' },
    { film: buffer, claims: { encrypted: 'a1'.repeat(32) }, words: 'This isn’t what was sent' },
    { film: Buffer.from('<!doctype html><script>alert(1)</script>'), words: 'can’t play' },
  ];
  for (const [i, { film, claims, words }] of cases.entries()) {
    await sendFilm(Uint8Array.from(film), claims);
    // Earlier films stay in the chat, so the count rises from 1 to 3. Only when the new one is
    // there does last() mean the right one.
    await expect(bubblesIn(ada)).toHaveCount(i + 1);
    await bubblesIn(ada).last().tap();
    await expect(ada.getByText(words)).toBeVisible();
    await ada.getByRole('button', { name: 'Close' }).click();
    // The words must be gone before the next round, or an old message could pass for the new
    // answer: 'can’t play' is also part of the first one.
    await expect(ada.getByText(words)).toHaveCount(0);
  }
});

test('a film that is too large is made smaller, and holds up nothing', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  const { buffer } = await takeFilm(ada, { seconds: 5 });
  // Makes the film larger by 100 MiB without changing what it shows. An MP4 box starts with its
  // length in four bytes and its type in the next four, and players skip the type 'free'.
  const room = Buffer.alloc(100 * 2 ** 20);
  room.writeUInt32BE(room.length);
  room.write('free', 4);
  const large = join(newFolder(), 'large.mp4');
  writeFileSync(large, Buffer.concat([buffer, room]));
  // Given as a path, because Playwright doesn't take buffers of more than 50 MB.
  await attach(ada, 'Videos', large);
  await expect(stillsIn(ada)).toBeVisible();
  await write(ada, '2: Look');
  // The text was written after the film, but doesn't have to wait for it.
  await expectConversation(ben, '1: Hello', '2: Look');
  await expect(stillsIn(ben)).toBeVisible();
  await stillsIn(ben).tap();
  await expect.poll(() => placeIn(ben)).toBeGreaterThan(0.5);
});
