import { drawPhoto } from './drawPhoto.ts';
import { frames, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { storeChats } from './storeChats.ts';

const PEOPLE = 500;
/** How far each frame scrolls, as after a quick flick. */
const PIXELS = 60;
/** In milliseconds: two frames. */
const SLOW = 33;

/** A long list of people whose photos have been downloaded, but never shown. */
export const avatars: Screen = {
  async store(core, { client }) {
    const { imageCache } = client.filesOf(core);
    const pictureOf = (i: number) => `https://pictures.example/${i}`;
    for (let i = 0; i < PEOPLE; i++)
      await imageCache.putFile(pictureOf(i), await drawPhoto(800, 600));
    await storeChats(core, PEOPLE, pictureOf);
  },

  async measure() {
    const list = (await shown('li img')).closest('ul')?.parentElement;
    if (!list) throw new Error('There is no list');
    const lines: string[] = [];
    for (const [when, step] of [
      ['for the first time', PIXELS],
      ['back', -PIXELS],
    ] as const) {
      const times = await frames(() => {
        const before = list.scrollTop;
        list.scrollTop += step;
        return list.scrollTop !== before;
      });
      const slow = times.filter((time) => time > SLOW).length / times.length;
      lines.push(
        `scroll past ${PEOPLE} avatars ${when}: ${(slow * 100).toFixed(1)} % of the frames take more than ${SLOW} ms`,
      );
    }
    return lines;
  },
};
