/*
 * Runs calls between two pages and checks what each side sees, hears and later reads in the chat.
 * The tests first let both people meet, since the call buttons and the lines about calls belong to
 * their conversation. Pictures are judged by whether the film advances, sounds by what a replaced
 * `AudioContext` writes to the console. Missing devices are imitated by replacing `getUserMedia`
 * on the loaded page.
 */
import type { BrowserContext, Locator, Page } from 'playwright';
import { call, tap } from './calling.ts';
import { attach, expectConversation, meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { takePhotos } from './takePhotos.ts';

/**
 * Fits calls shorter than a minute, with or without a space between the parts: "Video callDuration
 * 00:07" matches, "Video call Duration 01:02" does not.
 */
const TALKED = /^Video call ?Duration 00:\d\d$/;

test('two people see each other, write meanwhile, and find the call once in each chat', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await callAndSee(ada, ben);

  // Leaves the screen of the call but not the call, which goes on while Ada writes. The button
  // tapped further down shows its running time and leads back to it.
  await tap(ada, 'Back');
  await write(ada, '2: Can you hear me?');
  await expectConversation(ada, '1: Hello', '2: Can you hear me?');
  await ada.getByRole('button', { name: /^Video call ?Ben ?00:\d\d$/ }).click();
  await expectMoving(filmOn(ada));
  await tap(ada, 'Back');
  await attach(ada, 'Photos', await takePhotos(ada, [400]));
  await ada.getByRole('img', { name: '[Photo]' }).click();
  // The opened photo is a dialog of its own, and the call has to be reachable from there as well.
  // Going back from the call uncovers the photo again, so Back comes before Close.
  await ada
    .getByRole('dialog')
    .getByRole('button', { name: /^Video call/ })
    .click();
  await expectMoving(filmOn(ada));
  await tap(ada, 'Back');
  await tap(ada, 'Close');
  await tap(ada, 'Voice call'); // leads back to the one that is running
  await tap(ada, 'Hang up');

  for (const [page, name] of [
    [ada, 'Ben'],
    [ben, 'Ada'],
  ] as const) {
    await expectLine(page, TALKED);
    await expectConversation(page, '1: Hello', '2: Can you hear me?');
    // After a reload nothing is left in the page's memory, so the line about the call has to come
    // back from what was kept or fetched.
    await page.reload();
    await openChat(page, name);
    await expectLine(page, TALKED);
  }
});

test('a call ends for whoever is left alone in it, and both read of it', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await callAndSee(ada, ben);

  const session = await ada.context().newCDPSession(ada);
  // Not awaited, because a crashed page may never answer and the test would hang. The empty
  // `catch` keeps a late rejection from counting as an unhandled error.
  session.send('Page.crash').catch(() => {}); // nobody answers
  await expect(ben.getByRole('dialog').getByText('Reconnecting…')).toBeVisible();
  // Ben's side first tries to reconnect, so the dialog gets 40 seconds to disappear instead of the
  // default time.
  await expect(ben.getByRole('dialog')).toHaveCount(0, { timeout: 40_000 });
  await expectLine(ben, TALKED);
  // The crashed page cannot be used again. A new page in the same context shares its storage, so
  // Ada is still signed in.
  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  await expectLine(back, TALKED);
});

test('whoever has no camera reads so, and whoever has called them, too; calling, nothing has rung', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await refuseDevices(ben, 'NotFoundError');
  await tap(ada, 'Video call');
  await tap(ben, 'Accept');
  await expect(ben.getByRole('alertdialog')).toContainText('needs a camera and a microphone');
  await expect(ada.getByRole('alertdialog')).toContainText('Try a voice call');
  for (const page of [ada, ben]) await tap(page, 'OK');

  await refuseDevices(ada, 'NotAllowedError');
  await tap(ada, 'Video call');
  await expect(ada.getByRole('alertdialog')).toContainText('allow camera and microphone access');
  await tap(ada, 'OK');
  // Two calls were tried, but one line is expected: Ada's own refusal stopped the second before it
  // reached Ben. The plain string has to match the whole text, so a duration would fail here.
  for (const page of [ada, ben]) await expectLine(page, 'Video call');
});

test('a phone that nobody has touched since it was loaded rings from the first tap on', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person(tellSounds)]);
  await meet(ada, ben, '1: Hello');
  const sounds: string[] = [];
  // Listens only after the meeting, whose clicks already allow sound, but before the reload, so
  // that nothing the fresh page says is missed.
  ben.on('console', (line) => sounds.push(line.text()));
  await ben.reload();
  // From here on only fingers: whatever else a test does on a page counts as a tap.
  await tap(ada, 'Voice call');
  await expect.poll(() => sounds).toContain('A tone begins');
  // Means something only after the wait for a tone: by then the app has tried to ring, and the
  // browser has kept the sound suspended for want of a touch.
  expect(sounds).not.toContain('The sound is running');
  await ben.touchscreen.tap(200, 300);
  await expect.poll(() => sounds).toContain('The sound is running');
  await tap(ada, 'Cancel');
  await expect.poll(() => sounds.at(-1)).toBe('The sound is suspended');
  await tap(ada, 'Voice call');
  // No second tap is needed, since the page has been touched once. The last entry is compared
  // because "running" is already in the list from the first call.
  await expect.poll(() => sounds.at(-1)).toBe('The sound is running');
});

/** Writes to the console when the phone makes a sound. */
async function tellSounds(phone: BrowserContext): Promise<void> {
  // An init script runs before the page's own scripts at every load, so the replacement is there
  // again after the reload.
  await phone.addInitScript(() => {
    globalThis.AudioContext = class extends AudioContext {
      constructor() {
        super();
        this.addEventListener('statechange', () => console.log(`The sound is ${this.state}`));
      }

      override createBufferSource() {
        console.log('A tone begins');
        return super.createBufferSource();
      }
    };
  });
}

/** Refuses camera and microphone as a browser does, with an error of this name. */
async function refuseDevices(page: Page, name: string): Promise<void> {
  await page.evaluate((reason) => {
    // Holds for the loaded page only; a reload would bring the real function back.
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('No', reason);
    };
  }, name);
}

/** Calls somebody, who answers. Resolves when both see each other. */
async function callAndSee(caller: Page, called: Page): Promise<void> {
  await call(caller, called);
  for (const page of [caller, called]) await expectMoving(filmOn(page));
}

/** The film from the other one's camera. */
function filmOn(page: Page): Locator {
  return page.getByRole('dialog').locator('video').first();
}

async function expectMoving(film: Locator): Promise<void> {
  // A video element can be visible and yet stand still. Its time has to pass the first reading:
  // 1.2 and then 1.3 is enough, 0 and again 0 fails.
  const time = () => film.evaluate((video: HTMLVideoElement) => video.currentTime);
  const before = await time();
  await expect.poll(time).toBeGreaterThan(before);
}

/** Expects a single line about a call in the conversation. */
async function expectLine(page: Page, text: string | RegExp): Promise<void> {
  const lines = page.getByRole('main').last().getByRole('button', { name: 'Video call' });
  // A list of one text also demands exactly one element, so a second line about a call fails even
  // if its text fits.
  await expect(lines).toHaveText([text]);
}
