import type { SharedFilm } from '../FeatureModules.ts';
import type { VLApp } from '../VLApp.ts';

/** Returns the photos and films among these files, whatever type they claim to have. */
export async function photosAndFilms(files: readonly File[], { client }: VLApp) {
  const { openPicture, threads } = client.host;
  const photos: File[] = [];
  const films: SharedFilm[] = [];
  for (const file of files) {
    const address = await openPicture(file, 'drawn').catch(() => undefined);
    if (address) {
      URL.revokeObjectURL(address);
      photos.push(file);
      continue;
    }
    const film = await threads.runAlgorithmTask.lookAtFilm(file).catch(() => undefined);
    if (film) films.push({ file, still: film.still });
  }
  return { films, photos };
}
