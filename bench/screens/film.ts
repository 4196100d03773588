import type { FilmSource, Films } from '../../src/vl_common/files/Films.ts';
import { middleOf, time } from '../timing.ts';
import { makeFilm } from './makeFilm.ts';
import { openCore } from './openCore.ts';
import { shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { uploadLocked } from './uploadLocked.ts';
import { startServiceWorker } from './withoutServiceWorker.ts';

const SECONDS = 30;
const ROUNDS = 5;

/** Plays a locked film, and beside it the same film unlocked. */
export const film: Screen = {
  network: { megabits: 20, delay: 20 },

  async store() {},

  async measure(app) {
    await shown('header');
    await startServiceWorker(); // it hands the parts of films to the player
    const core = await openCore(app.client);
    const file = await makeFilm(SECONDS, 4e6);
    const locked = await uploadLocked(app, core, file);
    const { films: load, uploads } = app.client.filesOf(core);
    const open = { url: await uploads.uploadFile(new File([file], '1'), 'image') };

    const films = await load();
    const [starts, jumps]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      const [ours, theirs] = [await play(films, locked, round), await play(films, open, round)];
      starts.push(ours.start / theirs.start);
      jumps.push(ours.jump / theirs.jump);
    }
    return [
      `first picture of a locked film: ${middleOf(starts).toFixed(2)} times as long as unlocked`,
      `a jump in it: ${middleOf(jumps).toFixed(2)} times as long`,
    ];
  },
};

/** Plays a film once. Its address is new in each round, so that nothing of it is stored. */
async function play(films: Films, source: FilmSource, round: number) {
  const player = document.createElement('video');
  const has = (event: string) =>
    new Promise((resolve, reject) => {
      player.addEventListener(event, resolve, { once: true });
      player.addEventListener('error', () => reject(player.error), { once: true });
    });
  const start = await time(async () => {
    const isLoaded = has('loadeddata');
    player.src = (await films.open({ ...source, url: `${source.url}&round=${round}` })).address;
    await isLoaded;
  });
  const jump = await time(async () => {
    const isThere = has('seeked');
    player.currentTime = SECONDS - 5;
    await isThere;
  });
  player.removeAttribute('src');
  player.load();
  return { start, jump };
}
