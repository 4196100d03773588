import { middleOf, time } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { frames, painted, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { share } from './share.ts';

const PHOTOS = 10;
const ROUNDS = 5; // fifty photos
/** In milliseconds: two frames. */
const SLOW = 33;

/** Sends photos from the album into the only chat, and then opens them on the whole screen. */
export const photos: Screen = {
  slowdown: 1,
  hasMemory: true,
  store: share.store,

  async measure({ client }) {
    const { reducePhoto } = client.host.threads.runAlgorithmTask;
    ((await shown('li button')) as HTMLElement).click();
    await shown('textarea');
    const [firsts, ratios]: [number[], number[]] = [[], []];
    while (firsts.length < ROUNDS) {
      const album: File[] = [];
      while (album.length < PHOTOS)
        album.push(new File([await drawPhoto(4000, 3000)], 'photo.jpg'));
      const reducing = await time(async () => {
        for (const photo of album) await reducePhoto(photo);
      });
      const before = count();
      await choose(album);
      const start = performance.now();
      while (count() === before) await painted();
      firsts.push(performance.now() - start);
      while (count() < before + PHOTOS) await painted();
      ratios.push((performance.now() - start) / reducing);
      await rest();
    }
    const opening = await time(async () => {
      [...document.querySelectorAll<HTMLElement>('[data-id] img')].at(-1)?.click();
      await shown('.pswp__img:not(.pswp__img--placeholder)');
    });
    await rest();
    const swiping = await swipeBack();
    const late = swiping.filter((duration) => duration > SLOW).length / swiping.length;
    return [
      `${PHOTOS} photos of 12 megapixels: the first bubble after ${middleOf(firsts).toFixed(0)} ms`,
      `all of them: ${middleOf(ratios).toFixed(2)} times as long as making them smaller`,
      `tap on a photo to the large one: ${opening.toFixed(0)} ms`,
      `from photo to photo: ${(late * 100).toFixed(1)} % of the frames take more than ${SLOW} ms`,
    ];
  },
};

function count(): number {
  return document.querySelectorAll('[data-id] img').length;
}

/** Chooses photos as if the device's own album had returned them. */
async function choose(album: File[]): Promise<void> {
  const { click } = HTMLInputElement.prototype;
  const chosen = new DataTransfer();
  for (const file of album) chosen.items.add(file);
  document.querySelector<HTMLElement>('[aria-label="Attach"]')?.click();
  ((await shown('[role="menuitem"]')) as HTMLElement).click();
  await new Promise<void>((resolve) => {
    HTMLInputElement.prototype.click = function () {
      HTMLInputElement.prototype.click = click;
      this.files = chosen.files;
      this.dispatchEvent(new Event('change'));
      resolve();
    };
  });
}

/** Swipes past the last photos. Returns how long each frame took. */
async function swipeBack(): Promise<number[]> {
  const times: number[] = [];
  for (let i = 1; i < PHOTOS; i++) {
    const before = shownPhoto();
    const turn = new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true });
    document.querySelector('.pswp')?.dispatchEvent(turn);
    const end = performance.now() + 500;
    times.push(...(await frames(() => performance.now() < end)));
    if (shownPhoto() === before) throw new Error('It is still the same photo');
  }
  return times;
}

function shownPhoto(): Element | null {
  return document.querySelector('.pswp__item[aria-hidden="false"] .pswp__img');
}
