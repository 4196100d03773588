import type { Files } from '../../platform/Files.ts';
import { FilmParts } from './FilmParts.ts';
import { fileNameOf } from './fileNameOf.ts';

/**
 * Keeps the films that others have sent, as far as they were watched on this device. They stay until their circle is
 * deleted. Only on a full device the one goes that was watched longest ago.
 */
export class FilmShelf {
  constructor(
    private readonly files: Files,
    private readonly folder: string,
    /** Returns such folders of all circles: they share the device's room. */
    private readonly findFolders: () => Promise<string[]>,
  ) {}

  take(name: string): Promise<FilmParts> {
    return FilmParts.open(this.files, `${this.folder}/${fileNameOf(name)}`);
  }

  /** Returns whether there was a film that could go. */
  async makeRoom(): Promise<boolean> {
    const films: FilmParts[] = [];
    for (const folder of await this.findFolders())
      for (const film of (await this.files.list(folder)).folders)
        films.push(await FilmParts.open(this.files, `${folder}/${film}`));
    const [oldest] = films.sort((one, other) => one.watched - other.watched);
    await oldest?.forget();
    return !!oldest;
  }
}
