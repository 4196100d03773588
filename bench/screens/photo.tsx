import { KnCachedNetworkImage } from '../../src/vl_common/widgets/KnCachedNetworkImage.tsx';
import { longestTask, middleOf, time } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { openCore } from './openCore.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';
import { uploadLocked } from './uploadLocked.ts';

/** A locked photo of 12 megapixels, from the server to the screen. */
export const photo: Screen = {
  async store() {},

  async measure(app) {
    const { client, navigator } = app;
    await shown('header');
    const core = await openCore(client);
    const locked = await uploadLocked(app, core, await drawPhoto(4000, 3000));

    const times: number[] = [];
    const show = async () => {
      const alt = `Photo ${times.length}`;
      const source = { ...locked, url: `${locked.url}#${times.length}` };
      void navigator.pushPage(<KnCachedNetworkImage {...source} alt={alt} width="100%" />);
      await ((await shown(`img[alt="${alt}"]`)) as HTMLImageElement).decode();
      await painted();
    };
    const longest = await longestTask(async () => {
      times.push(await time(show));
      void navigator.pop();
    });
    return [
      `locked photo of 12 megapixels: ${middleOf(times).toFixed(0)} ms from the server to the screen`,
      `locked photo of 12 megapixels: longest main-thread task ${longest.toFixed(0)} ms`,
    ];
  },
};
