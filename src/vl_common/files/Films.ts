import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import type { ServedFile, ServeParts } from '../../platform/PartedFile.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { FilmShelf } from './FilmShelf.ts';
import { FilmStills } from './FilmStills.ts';
import type { KnCacheManager } from './KnCacheManager.ts';
import { type AskForPart, LockedFilm } from './LockedFilm.ts';
import { RemoteFilm } from './RemoteFilm.ts';

export interface FilmSource {
  url: string;
  /** Used instead of `url`: the film's name in the circle's cache on this device. */
  fileId?: string;
  /** Without it the film is not locked. */
  decryptKey?: string;
  decryptNonce?: string;
}

interface FoundFilm {
  readonly locked: LockedFilm;
  readonly player: RemoteFilm;
  /** All of it, while somebody needs that. */
  unlocked?: Promise<Blob | undefined> | undefined;
}

/**
 * Films in chats. They begin at once where their server gives parts, and are fetched whole everywhere else. What was
 * watched is there without a network, too.
 */
export class Films {
  /**
   * The links of films that are not what was sent: their server has changed them. While a film plays nobody can know, since
   * it is only checked once all of it is here.
   */
  readonly falseOnes = new ValueNotifier<ReadonlySet<string>>(new Set());
  readonly stills: FilmStills;
  private readonly found = new Map<string, Promise<FoundFilm>>();

  constructor(
    private readonly cache: KnCacheManager,
    readonly shelf: FilmShelf,
    private readonly threads: ThreadPoolManager,
    private readonly serveParts: ServeParts,
  ) {
    this.stills = new FilmStills(this, cache, threads);
  }

  /** Returns an address for a `<video>`. With a wrong key it leads to noise, which players refuse. */
  async open(source: FilmSource): Promise<ServedFile> {
    const isCheckedFirst = this.falseOnes.value.has(source.url) || (await this.findOwn(source));
    const film = isCheckedFirst ? undefined : await this.find(source).catch(() => undefined);
    film?.locked.parts.note({ watched: Date.now() }).catch(console.warn);
    const served = film?.locked.hasParts && (await this.serveParts(film.player));
    return served || this.openWhole(source);
  }

  /** Opens a film once all of it is here: for servers without parts, and for films that are locked in another way. */
  async openWhole(source: FilmSource): Promise<ServedFile> {
    const address = URL.createObjectURL(await this.fetchWhole(source));
    return { address, close: () => URL.revokeObjectURL(address) };
  }

  /** Returns the unlocked film. Fails with a `FalseFileError` when it is not what its sender has locked. */
  async fetchWhole(source: FilmSource): Promise<Blob> {
    const own = await this.findOwn(source);
    if (own) return this.unlock(own, source);
    const film = await this.find(source).catch(() => undefined);
    return (film && (await this.complete(film, source))) ?? this.download(source);
  }

  /** Returns the file of a film that the user has sent, or that an older version of the app has kept. */
  async findOwn({ url, fileId }: FilmSource): Promise<Blob | undefined> {
    const film = await this.cache.getCacheFile(fileId || url);
    if (fileId && !film) throw new Error('The film is not on this device any more');
    return film;
  }

  /** Finds out how large a film is, and whether its server gives parts. */
  find(source: FilmSource): Promise<FoundFilm> {
    const id = idOf(source);
    const film = this.found.get(id) ?? this.look(source);
    this.found.set(id, film);
    film.catch(() => this.found.delete(id)); // the next one asks again
    return film;
  }

  private async look(source: FilmSource): Promise<FoundFilm> {
    const { url, decryptKey, decryptNonce } = source;
    if (!/^(https?|s3):\/\//.test(url)) throw new Error('This is no film');
    const parts = await this.shelf.take(idOf(source));
    const ask: AskForPart = (range, signal) => this.cache.askForPart(url, range, signal);
    const locked = await LockedFilm.find(parts, ask);
    const film = { locked, player: await RemoteFilm.unlock(locked, decryptKey, decryptNonce) };
    const check = () => {
      if (parts.isWhole && !parts.isProven) this.complete(film, source).catch(() => {}); // see `falseOnes`
    };
    locked.isWhole.subscribe(check);
    check();
    return film;
  }

  /** Returns the whole film, unlocked and checked. Nothing when its server gives no parts, or the device has no room. */
  private complete(film: FoundFilm, source: FilmSource): Promise<Blob | undefined> {
    film.unlocked ??= this.unlockWhole(film.locked, source).finally(() => {
      film.unlocked = undefined;
    });
    return film.unlocked;
  }

  private async unlockWhole(locked: LockedFilm, source: FilmSource): Promise<Blob | undefined> {
    const whole = await locked.complete();
    if (!whole) return undefined;
    const { parts } = locked;
    const { url } = source;
    try {
      const film = await this.unlock(whole, source);
      if (!parts.isProven) await parts.note({ isProven: true }).catch(console.warn);
      return film;
    } catch (error) {
      if (nameOfError(error) === 'FalseFileError') {
        this.found.delete(idOf(source));
        await parts.forget();
        this.falseOnes.value = new Set([...this.falseOnes.value, url]);
      }
      throw error;
    }
  }

  /** For a server that gives no parts. */
  private async download(source: FilmSource): Promise<Blob> {
    const file = await this.cache.download(source.url, 'film');
    const film = await this.unlock(file, source);
    const parts = await this.shelf.take(idOf(source));
    await parts.keep(0, file).catch(console.warn);
    await parts.note({ size: file.size, watched: Date.now(), isProven: true }).catch(console.warn);
    this.found.delete(idOf(source)); // it was found without parts
    return film;
  }

  private async unlock(film: Blob, { decryptKey, decryptNonce }: FilmSource): Promise<Blob> {
    const { decryptFile } = this.threads.runAlgorithmTask;
    return decryptKey ? decryptFile(film, decryptKey, decryptNonce) : film;
  }
}

function idOf({ url, decryptKey, decryptNonce }: FilmSource): string {
  return [url, decryptKey, decryptNonce].join(' ');
}
