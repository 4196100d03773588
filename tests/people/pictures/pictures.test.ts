/*
 * Plays one story on five pages and stores three moments of Maya's screen as small WebP files
 * under docs. Four pages are people; the fifth, the easel, only turns drawings into portraits and
 * screenshots into finished pictures. The story has to run in order, since the pictures show what
 * has piled up before: a chat with two photos, then a video call, then a group. `say` and
 * `expectPhotos` wait for each arrival, which keeps the messages in their places.
 */
import { writeFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { follow, join, readInvitation, startGroup, write } from '../chatting.ts';
import { expect, tap, test } from '../people.ts';
import { signUp } from '../signUp.ts';
import { drawPerson } from './drawPerson.ts';
import { BAY, EVENING, PEAKS, paintLandscape } from './paintLandscape.ts';

/** Draws the README's pictures anew: `PICTURES=1 npx vitest run --project people pictures`. */
test.runIf(process.env.PICTURES)(
  'a conversation with photos, a call, and a group',
  async ({ person }) => {
    const [maya, jonas, leyla, sam, easel] = await Promise.all([
      person(),
      person(),
      person(),
      person(),
      person(),
    ]);
    // Jonas comes last so that Maya is still in his chat when his photos follow.
    const friends = [
      ['Leyla', leyla, 'Happy birthday! 🎉'],
      ['Sam', sam, 'Found your umbrella'],
      ['Jonas', jonas, 'I made it to the lake!'],
    ] as const;
    await signUp(maya, 'Maya', { photo: await takePortrait(easel, 'Maya') });
    const invitation = await readInvitation(maya);
    for (const [name, page, greeting] of friends) {
      await signUp(page, name, { photo: await takePortrait(easel, name) });
      await follow(page, invitation);
      await write(page, greeting);
      await join(maya, name);
      await expect(shown(maya).getByText(greeting)).toBeVisible();
      if (page !== jonas) await tap(maya, 'Back');
    }

    await sendPhoto(jonas, paintLandscape(BAY));
    await expectPhotos(maya, 1);
    await say(maya, jonas, 'Wow, that water 😍');
    await sendPhoto(jonas, paintLandscape(EVENING));
    await expectPhotos(maya, 2);
    await say(jonas, maya, 'And my view from the tent tonight');
    await say(maya, jonas, 'Next time I’m coming along! Can I call you?');
    await expectPhotos(maya, 2);
    await keep(easel, maya, 'conversation');

    // This has to come before the call, because the app gets the drawing only if it asks for a
    // camera afterwards.
    await sitBeforeCamera(maya, drawPerson('Maya', 'home'));
    await sitBeforeCamera(jonas, drawPerson('Jonas', 'home'));
    await maya.getByRole('button', { name: 'Video call', exact: true }).first().click();
    await jonas.getByRole('button', { name: 'Accept', exact: true }).click();
    const call = maya.getByRole('dialog');
    const hangUp = call.getByRole('button', { name: 'Hang up' });
    // The buttons show, leave by themselves and come back with a tap. The picture is taken right
    // after that, before they leave again.
    await expect(hangUp).toBeInViewport({ ratio: 1 });
    await expect(hangUp).not.toBeInViewport(); // by then the picture is sharp
    await maya.touchscreen.tap(195, 500);
    await expect(hangUp).toBeInViewport({ ratio: 1 });
    await keep(easel, maya, 'call');
    await hangUp.press('Enter'); // also where it has left the screen again
    await expect(call).toHaveCount(0);
    await tap(maya, 'Back');

    await startGroup(maya, 'Weekend at the lake', ['Jonas', 'Leyla', 'Sam']);
    await write(maya, 'Jonas has found a lake for us all. Who’s in?');
    for (const [, page] of friends) {
      // The friends are still in their chats with Maya and have to leave them to find the group.
      await tap(page, 'Back');
      await join(page, 'Weekend');
      await expect(shown(page).getByText('Who’s in?')).toBeVisible();
    }
    await say(leyla, maya, 'Me! I’ll bring the big tent ⛺');
    await say(sam, maya, 'Count me in. There’s room for three in my car 🚗');
    await sendPhoto(jonas, paintLandscape(PEAKS));
    // One and not three: the count covers the chat in front, and this is the group's first photo.
    await expectPhotos(maya, 1);
    await say(jonas, maya, 'Saturday’s walk, if you like');
    const field = maya.getByRole('textbox', { name: 'Message' });
    // Typed key by key, because the `@` has to bring up the names to choose from. The rest of the
    // text follows the chosen one.
    await field.pressSequentially('@');
    await maya.getByRole('button', { name: 'Sam' }).last().click();
    await field.pressSequentially('Friday at five?');
    await maya.getByRole('button', { name: 'Send', exact: true }).click();
    await say(sam, maya, 'Perfect 👍');
    await keep(easel, maya, 'group');
  },
  300_000,
);

const shown = (page: Page) => page.getByRole('main').last();

async function say(from: Page, to: Page, text: string): Promise<void> {
  await write(from, text);
  await expect(shown(to).getByText(text)).toBeVisible();
}

async function sendPhoto(page: Page, buffer: Buffer): Promise<void> {
  await page.getByRole('button', { name: 'Attach' }).click();
  // Listening starts before the click, or the chooser could open unnoticed.
  const [album] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('menuitem', { name: 'Photos' }).click(),
  ]);
  await album.setFiles({ name: 'lake.bmp', mimeType: 'image/bmp', buffer });
}

async function expectPhotos(page: Page, count: number): Promise<void> {
  await expect(shown(page).getByRole('img', { name: '[Photo]' })).toHaveCount(count);
}

/**
 * Each call replaces what is on the easel, so two must not run at once.
 */
async function takePortrait(easel: Page, name: Parameters<typeof drawPerson>[0]): Promise<Buffer> {
  await easel.setContent(drawPerson(name, 'profile'));
  return easel.locator('svg').screenshot();
}

/** Has the page's camera see this drawing from now on. The microphone stays the same. */
async function sitBeforeCamera(page: Page, drawing: string): Promise<void> {
  await page.evaluate(
    async (address) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const { width, height } = image;
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      // A captured canvas sends a frame when something is drawn on it, so a picture drawn only
      // once would leave the other side without fresh ones.
      setInterval(() => canvas.getContext('2d')?.drawImage(image, 0, 0), 100);
      const { mediaDevices } = navigator;
      // Kept before it is replaced, for the microphone, and bound because it fails without its
      // object.
      const open = mediaDevices.getUserMedia.bind(mediaDevices);
      mediaDevices.getUserMedia = async () => {
        const [camera] = canvas.captureStream().getVideoTracks();
        if (!camera) throw new Error('There is no camera');
        // Asks the encoder to keep the picture sharp rather than the motion smooth.
        camera.contentHint = 'detail';
        return new MediaStream([camera, ...(await open({ audio: true })).getTracks()]);
      };
    },
    `data:image/svg+xml,${encodeURIComponent(drawing)}`,
  );
}

/** Stores a picture with the round corners of a phone, as a small file. */
async function keep(easel: Page, phone: Page, name: string): Promise<void> {
  const screen = await phone.screenshot({ animations: 'disabled' });
  const picture = await easel.evaluate(
    async (address) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const { width, height } = image;
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const context = canvas.getContext('2d');
      if (!context) throw new Error('There is nothing to draw on');
      context.roundRect(2, 2, width - 4, height - 4, 60);
      context.clip();
      context.drawImage(image, 0, 0);
      // The line is centred on the edge of the clipped form, so its outer half is cut off and 3 of
      // its 6 pixels stay. It comes after the image, which would cover it.
      Object.assign(context, { lineWidth: 6, strokeStyle: '#8885' });
      context.stroke();
      return canvas.toDataURL('image/webp', 0.8);
    },
    `data:image/png;base64,${screen.toString('base64')}`,
  );
  // Drops everything up to the comma of the data address; the base64 behind it has none.
  writeFileSync(`docs/${name}.webp`, picture.replace(/.*,/, ''), 'base64');
}
