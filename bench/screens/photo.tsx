import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { KnCachedNetworkImage } from '../../src/vl_common/widgets/KnCachedNetworkImage.tsx';
import { longestTask, middleOf, time } from '../timing.ts';
import { drawPhoto } from './drawPhoto.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';

/** A locked photo of 12 megapixels, from the server to the screen. */
export const photo: Screen = {
  async store() {},

  async measure({ client, navigator }) {
    await shown('header');
    const { core } = client.login.state.value;
    if (!core) throw new Error('Not in a circle');
    const decryptKey = generate64RandomHexChars();
    const decryptNonce = generate64RandomHexChars().slice(32);
    const locked = await client.host.threads.runAlgorithmTask.encryptFile(
      await drawPhoto(4000, 3000),
      decryptKey,
      decryptNonce,
    );
    const link = await client.filesOf(core).uploads.uploadFile(new File([locked], '1'), 'image');

    const times: number[] = [];
    const show = async () => {
      const alt = `Photo ${times.length}`;
      const source = { url: `${link}#${times.length}`, decryptKey, decryptNonce };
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
