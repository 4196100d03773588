import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import type { PartedFile, ServedFile, ServeParts } from '../../platform/PartedFile.ts';
import type { KnCacheManager } from './KnCacheManager.ts';
import { nameOfStill } from './lockedFiles.ts';
import { RemoteFilm } from './RemoteFilm.ts';

/** In bytes. Larger films are not downloaded whole only to show their first picture. */
const LARGEST_FOR_STILL = 10 * 2 ** 20;
/** In hexadecimal letters, as a nonce is written. */
const NONCE = 32;

export interface FilmSource {
  url: string;
  /** Used instead of `url`: the film's name in the circle's cache on this device. */
  fileId?: string;
  /** Without it the film is not locked. */
  decryptKey?: string;
  decryptNonce?: string;
}

/** Films in chats. They begin at once where their server gives parts, and are fetched whole everywhere else. */
export class Films {
  /** Films whose size is known since their first picture was shown: a tap on them needs no further request. */
  private readonly found = new Map<string, RemoteFilm>();

  constructor(
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
    private readonly serveParts: ServeParts,
  ) {}

  /**
   * Returns an address for a `<video>`. Parts are not checked: with a wrong key they are noise, which players refuse.
   */
  async open(source: FilmSource): Promise<ServedFile> {
    if (await this.isHere(source)) return this.openWhole(source);
    const film = await this.findRemote(source).catch(() => undefined);
    const served = film?.hasParts && (await this.serveParts(film));
    return served || this.openWhole(source);
  }

  /** Opens a film once all of it is here: for servers without parts, and for films that are locked in another way. */
  async openWhole(source: FilmSource): Promise<ServedFile> {
    const address = URL.createObjectURL(await this.fetchWhole(source));
    return { address, close: () => URL.revokeObjectURL(address) };
  }

  /** Returns the unlocked film. Fails when it is not what its sender has locked. */
  async fetchWhole({ url, fileId, decryptKey, decryptNonce }: FilmSource): Promise<Blob> {
    const { decryptFile } = this.threads.runAlgorithmTask;
    const unlock = async (film: Blob) =>
      decryptKey ? decryptFile(film, decryptKey, decryptNonce) : film;
    if (!fileId) return this.cache.getSingleFile(url, unlock);
    const film = await this.cache.getCacheFile(fileId);
    if (!film) throw new Error('The film is not on this device any more');
    return unlock(film);
  }

  /** Returns the film's first picture. Fails when the device cannot show it, or would have to download much for it. */
  async stillOf(source: FilmSource): Promise<Blob> {
    const kept = await this.findStill(source).catch(console.warn);
    if (kept) return kept;
    const still = await this.makeStill(source);
    await this.keepStill(source, still);
    return still;
  }

  /** Stores the film's first picture. It has a nonce of its own: one for both files would reveal parts of them. */
  async keepStill(film: FilmSource, still: Blob): Promise<void> {
    const { decryptKey } = film;
    const nonce = generate64RandomHexChars().slice(NONCE);
    const { encryptFile } = this.threads.runAlgorithmTask;
    const kept = decryptKey ? [nonce, await encryptFile(still, decryptKey, nonce)] : [still];
    await this.cache.putFile(nameOfStill(film.fileId || film.url), new Blob(kept));
  }

  private async findStill(film: FilmSource): Promise<Blob | undefined> {
    const kept = await this.cache.getCacheFile(nameOfStill(film.fileId || film.url));
    if (!kept || !film.decryptKey) return kept;
    const nonce = await kept.slice(0, NONCE).text();
    const { decryptFile } = this.threads.runAlgorithmTask;
    return decryptFile(kept.slice(NONCE), film.decryptKey, nonce);
  }

  private async makeStill(source: FilmSource): Promise<Blob> {
    const { lookAtFilm, lookAtParts } = this.threads.runAlgorithmTask;
    const lookAtWhole = async () => lookAtFilm(await this.fetchWhole(source));
    const look = async () => {
      if (await this.isHere(source)) return lookAtWhole();
      const film = await this.findRemote(source);
      const isSmall = film.size > 0 && film.size <= LARGEST_FOR_STILL;
      if (!film.hasParts && isSmall) return lookAtWhole();
      if (!film.hasParts) throw new Error('The film is too large for a still');
      const read = async (start: number, end: number) => readPart(film, start, end);
      return lookAtParts(film.size, read).catch((error) => {
        // The film may be locked in another way, and then only the whole of it can be unlocked.
        if (isSmall && error.name === 'UnsupportedInputFormatError') return lookAtWhole();
        throw error;
      });
    };
    const { still } = await look();
    if (!still) throw new Error('This device cannot show the film');
    return still;
  }

  private async isHere({ url, fileId }: FilmSource): Promise<boolean> {
    return Boolean(fileId || (await this.cache.getCacheFile(url)));
  }

  private async findRemote({ url, decryptKey, decryptNonce }: FilmSource): Promise<RemoteFilm> {
    if (!/^(https?|s3):\/\//.test(url)) throw new Error('This is no film');
    const id = [url, decryptKey, decryptNonce].join(' ');
    const ask = (range: string) => this.cache.askForPart(url, range);
    const film = this.found.get(id) ?? (await RemoteFilm.find(ask, decryptKey, decryptNonce));
    this.found.set(id, film);
    return film;
  }
}

async function readPart(film: PartedFile, start: number, end: number): Promise<Uint8Array> {
  return new Uint8Array(await new Response(await film.read(start, end)).arrayBuffer());
}
