import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { FilmSource } from '../files/Films.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';
import { saveFile } from './saveFile.ts';

/** Saves the whole film in the device's downloads, unlocked and checked. */
export async function saveFilm(
  { client, localized, overlays }: VLApp,
  core: ChatCoreManager,
  source: FilmSource,
): Promise<void> {
  try {
    await VLLoading.during(overlays, async () => {
      const films = await client.filesOf(core).films();
      const film = await films.fetchWhole(source);
      saveFile(film, await nameOfFilm(film));
    });
  } catch (error) {
    const words = explainFailure(error, localized.text, 'vl_common.video_not_loaded');
    CommonToast.show(overlays, words);
  }
}

/** Names the file by its content: the sender's name for it could be that of a program. */
async function nameOfFilm(film: Blob): Promise<string> {
  const start = await film.slice(0, 12).text();
  if (start.endsWith('ftypqt  ')) return 'video.mov';
  return start.startsWith('\x1aE') ? 'video.webm' : 'video.mp4';
}
