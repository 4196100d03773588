/*
 * Checks that ten photos attached by one person reach another although the sender's page is closed
 * midway. Each test closes that page while work is left and opens a new one in the same browser
 * context, which has to carry on from what was stored there. Then both sides are compared.
 */
import type { Page } from 'playwright';
import { attach, expectConversation, meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { takePhotos } from './takePhotos.ts';

const photosIn = (page: Page) =>
  page.getByRole('main').last().getByRole('img', { name: '[Photo]' });

/** Expects photos of these widths, in the order of the screen. Only those near the screen are opened. */
async function expectPhotos(page: Page, widths: number[]): Promise<void> {
  await page.setViewportSize({ width: 390, height: 3000 });
  const photos = photosIn(page);
  // An image that hasn't loaded has a naturalWidth of 0, so the poll goes on until the last one is
  // open.
  const widthsIn = () =>
    photos.evaluateAll((shown) => shown.map((photo) => (photo as HTMLImageElement).naturalWidth));
  await expect.poll(widthsIn).toEqual(widths);
}

test('ten photos get to a friend once and in order, though one is a text and the app is killed meanwhile', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  // Each width occurs once and so tells which photo it is: a lost, doubled or misplaced one
  // changes the list.
  const widths = [400, 410, 420, 430, 440, 450, 460, 470, 480, 490];
  const photos = await takePhotos(ada, widths);
  photos[3] = { name: 'diary.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('Dear diary') };
  // Index 3 holds a text now, so 430 drops out and nine widths stay: 400, 410, 420, 440 and so on.
  const opened = widths.toSpliced(3, 1);

  let uploads = 0;
  // Three uploads go through. From the fourth on nobody answers the route, so the request hangs
  // instead of failing. The route belongs to this page, so the one opened later isn't held up by
  // it.
  await ada.route('**/upload', (route) => (++uploads > 3 ? undefined : route.continue()));
  await attach(ada, 'Photos', photos);
  const notice = ada.getByRole('main').last().getByText('Photos that couldn’t be opened: 1');
  await expect(notice).toContainText('diary.jpg');
  await write(ada, '2: Our holidays');
  await expect(photosIn(ben)).toHaveCount(3);
  await expectConversation(ben, '1: Hello', '2: Our holidays');
  await ada.close();
  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  for (const page of [ben, back]) {
    await expectPhotos(page, opened);
    await expectConversation(page, '1: Hello', '2: Our holidays');
  }
  for (const page of [ben, back]) {
    await page.context().setOffline(true);
    await page.reload();
    await openChat(page, page === ben ? 'Ada' : 'Ben');
    await expectPhotos(page, opened);
  }
});

test('ten photos get to a friend though the app is closed before they are small enough', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  const [photo] = await takePhotos(ada, [4000]);
  // The same file ten times: the count at the end also shows that equal photos aren't merged into
  // one.
  await attach(ada, 'Photos', Array(10).fill(photo));
  await expect(photosIn(ada).nth(2)).toBeVisible(); // by now the others have been copied
  await ada.close();
  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  for (const page of [back, ben]) await expect(photosIn(page)).toHaveCount(10);
});
