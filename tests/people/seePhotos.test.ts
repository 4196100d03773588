/*
 * Lets a friend send photos of many kinds and follows them from the chat into the gallery.
 * `befriend` gives each test the friend's side: `sendPhoto` takes the file and the details claimed
 * about it, while `send` and `takeBack` deal with messages as such. On Ada's side, boxes are
 * measured on the screen, requests are held back or recorded, and touches go through the browser.
 * The expected sizes follow from a screen that is 390 wide.
 */
import { nip19 } from 'nostr-tools';
import type { Page } from 'playwright';
import { plainPng } from '../support/plainPng.ts';
import { qrCode } from '../support/qrCode.ts';
import { befriend } from './befriend.ts';
import { openChat } from './chatting.ts';
import { expect, test } from './people.ts';
import { untilStored } from './untilStored.ts';

interface Point {
  x: number;
  y: number;
}

/**
 * The gallery's dialog has the same name as a photo, so the role tells them apart.
 */
const photosIn = (page: Page) => page.getByRole('img', { name: '[Photo]', exact: true });
const gallery = (page: Page) => page.getByRole('dialog', { name: '[Photo]' });

test('a friend’s photos have their place at once, open large, and are there without a network', async ({
  person,
}) => {
  const ada = await person();
  const { pubkey, sendPhoto, takeBack } = await befriend(ada);
  const bubble = ada.getByRole('main').last().locator('[data-id] button').last();
  // The first request for a file is held until the test lets it go. The list is never emptied, so
  // later ones pass at once.
  const arrivals: (() => void)[] = [];
  const isFile = (url: URL) => /\/[0-9a-f]{64}/.test(url.pathname);
  await ada.route(isFile, async (route) => {
    if (!arrivals.length) await new Promise<void>((resolve) => arrivals.push(resolve));
    await route.continue();
  });

  await sendPhoto(plainPng(1200, 800, 'f97316'), { width: 1200, height: 800 });
  await expect.poll(() => arrivals.length).toBe(1);
  // Measured while the photo is still held back, so the place can stem only from the size that was
  // sent along.
  const place = await bubble.boundingBox();
  arrivals[0]?.();
  await expect(photosIn(ada)).toBeVisible();
  expect(await bubble.boundingBox()).toEqual(place);

  // This one comes without a size. Being second, it becomes the last photo once `latest` is taken
  // back, and is scanned then.
  await sendPhoto(Uint8Array.from(await qrCode(nip19.npubEncode(pubkey))));
  const latest = await sendPhoto(plainPng(800, 1200, '22c55e'), { width: 800, height: 1200 });
  await expect(photosIn(ada)).toHaveCount(3);

  // The photos beside the current one can be in the page too, but hidden from assistive
  // technology.
  const shown = gallery(ada).locator('[aria-hidden=false] .pswp__img');
  const expectWidth = (width: number) =>
    expect.poll(async () => (await shown.boundingBox())?.width).toBe(width);
  const screen = 390;
  await photosIn(ada).first().tap();
  await expectWidth(screen);
  await expect(gallery(ada)).toBeFocused(); // and no button, which the next key would press
  await expect(shown).toHaveJSProperty('tagName', 'CANVAS'); // which takes no memory afterwards
  await ada.touchscreen.tap(200, 400);
  await ada.touchscreen.tap(200, 400);
  await expectWidth(2 * screen);
  // A canvas has no such property, so the photo must have become an image by now.
  await expect(shown).toHaveJSProperty('naturalWidth', 1200); // all of its pixels
  await ada.touchscreen.tap(200, 400);
  await ada.touchscreen.tap(200, 400);
  await expectWidth(screen);
  const [saved] = await Promise.all([
    ada.waitForEvent('download'),
    gallery(ada).getByRole('button', { name: 'Save photo' }).click(),
  ]);
  expect(saved.suggestedFilename()).toBe('photo.png');

  // Past the QR code to the upright photo: 800 by 1200 fits the width at 390 by 585.
  await ada.keyboard.press('ArrowRight');
  await ada.keyboard.press('ArrowRight');
  await expect.poll(async () => (await shown.boundingBox())?.height).toBe(screen * 1.5);
  await takeBack(latest);
  await expect(gallery(ada).getByText('Photo not found')).toBeVisible();
  await ada.touchscreen.tap(200, 100);
  await expect(gallery(ada)).toBeHidden();
  await expect(photosIn(ada)).toHaveCount(2);

  await photosIn(ada).last().tap();
  await shown.click({ button: 'right' });
  await ada.getByRole('button', { name: 'Scan QR code' }).click();
  await expect(ada.getByRole('heading', { name: 'Profile' })).toBeVisible();

  // Whatever isn't stored before the network goes would be missing after the reload.
  await untilStored(ada);
  await ada.context().setOffline(true);
  await ada.reload();
  await openChat(ada, 'Ben');
  await expect(photosIn(ada)).toHaveCount(2);
  await photosIn(ada).first().tap();
  await expectWidth(screen);
});

test('fingers turn the photos over and put them aside, and a photo can be pasted elsewhere', async ({
  person,
}) => {
  const ada = await person();
  const { sendPhoto } = await befriend(ada);
  // At a width of 390 they are 195 and 390 high, so the height tells which one is shown.
  for (const height of [200, 400]) await sendPhoto(plainPng(400, height), { width: 400, height });
  // Playwright's touchscreen only taps; holding and moving a finger takes the browser's own
  // protocol.
  const phone = await ada.context().newCDPSession(ada);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints });
  const swipe = async (from: Point, to: Point) => {
    await touch('touchStart', from);
    for (const share of [0.2, 0.4, 0.6, 0.8, 1]) {
      const between = (axis: 'x' | 'y') => from[axis] + (to[axis] - from[axis]) * share;
      await touch('touchMove', { x: between('x'), y: between('y') });
    }
    await touch('touchEnd');
  };
  const middle = { x: 195, y: 420 };
  const shown = gallery(ada).locator('[aria-hidden=false] .pswp__img');
  const expectHeight = (height: number) =>
    expect.poll(async () => (await shown.boundingBox())?.height).toBe(height);

  await expect(photosIn(ada)).toHaveCount(2);
  await photosIn(ada).last().tap();
  await expectHeight(390);
  await swipe(middle, { x: 195, y: 100 });
  // The finger stays down until the button comes, which makes it a long press.
  await touch('touchStart', middle);
  await ada.getByRole('button', { name: 'Scan QR code' }).waitFor();
  await touch('touchEnd');
  // Going back closes just the menu. The swipe after it still finds the gallery open.
  await ada.goBack();
  await expect(ada.getByRole('button', { name: 'Scan QR code' })).toHaveCount(0);
  await swipe({ x: 60, y: 420 }, { x: 330, y: 420 });
  await expectHeight(195);
  await swipe(middle, { x: 195, y: 800 });
  await expect(gallery(ada)).toHaveCount(0);

  // Reading the clipboard below needs this permission.
  await ada.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await photosIn(ada).last().click({ button: 'right' });
  await ada.getByRole('menuitem', { name: 'Copy' }).click();
  await expect(ada.getByText('Copied')).toBeVisible();
  const copied = await ada.evaluate(async () => (await navigator.clipboard.read())[0]?.types);
  expect(copied).toEqual(['image/png']);
});

test('whatever calls itself a photo neither breaks the chat nor hears that it is read', async ({
  person,
}) => {
  const ada = await person();
  const { send, sendPhoto } = await befriend(ada);
  const asked: string[] = [];
  ada.on('request', (request) => asked.push(request.url()));
  const photo = plainPng(400, 300);
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>';
  // The next four arrive while the chat is closed, and all are met at once when it opens.
  await ada.getByRole('button', { name: 'Back' }).click();
  await sendPhoto(photo, { encrypted: 'a1'.repeat(32) });
  await sendPhoto('<!doctype html><script>alert(1)</script>');
  await sendPhoto(drawing);
  // Unpacked, this would be 900 million pixels.
  await sendPhoto(plainPng(30_000, 30_000));
  await openChat(ada, 'Ben');
  await expect(ada.getByText('Couldn’t load the photo')).toHaveCount(3);
  await expect(ada.getByText('This isn’t what was sent')).toHaveCount(1);

  const link = 'https://who-reads.example/photo.jpg';
  await send('template', JSON.stringify({ type: '7', content: { url: link } }));
  await expect(ada.getByRole('main').last().getByText(link)).toBeVisible();
  // The address may be shown as text, but fetching it would tell its server that Ada has read the
  // message.
  expect(asked.filter((url) => url.startsWith(link))).toEqual([]);

  // The claimed sizes are absurd for a photo of 400 by 300, yet its place in the chat has to stay
  // usable: more than 90 and less than 301 pixels on both sides.
  await sendPhoto(photo, { width: 1, height: 1_000_000 });
  await sendPhoto(photo, { width: 1_000_000, height: 1 });
  await expect(photosIn(ada)).toHaveCount(2);
  for (const shown of await photosIn(ada).all()) {
    const { width = 0, height = 0 } = (await shown.boundingBox()) ?? {};
    expect(Math.min(width, height)).toBeGreaterThan(90);
    expect(Math.max(width, height)).toBeLessThan(301);
  }
});

test('a photo on a server of its sender’s choice waits for a tap, until somebody has written there', async ({
  person,
}) => {
  const ada = await person();
  const { sendPhoto } = await befriend(ada);
  const asked: string[] = [];
  ada.on('request', (request) => asked.push(new URL(request.url()).hostname));
  const details = { host: 'localhost', width: 1200, height: 800 };
  await sendPhoto(plainPng(1200, 800, 'f97316'), details);
  const waiting = ada.getByRole('button', { name: 'Show photo' });
  await expect(waiting).toBeVisible();
  // Checked before the tap, which is what allows the request.
  expect(asked).not.toContain('localhost');
  await waiting.tap();
  await expect(photosIn(ada).first()).toBeVisible();
  expect(asked).toContain('localhost');
});
