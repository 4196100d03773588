import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { Failure } from '../../platform/Failure.ts';
import type { FilmFacts } from '../../platform/FilmFacts.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import type { FilmSource, Films } from './Films.ts';
import type { KnCacheManager, Wish } from './KnCacheManager.ts';
import { nameOfStill } from './nameOfStill.ts';

/** In bytes. No more is downloaded of a film only to show its first picture. */
const MOST = 10 * 2 ** 20;
/** In hexadecimal letters, as a nonce is written. */
const NONCE = 32;

/** The first pictures of films, for their bubbles. They are kept locked, as the films are. */
export class FilmStills {
  constructor(
    private readonly films: Films,
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
  ) {}

  /** Fails when this device cannot show the film, or would have to download much for it. */
  async stillOf(source: FilmSource, wish: Omit<Wish, 'kind'> = {}): Promise<Blob> {
    const kept = await this.find(source).catch(console.warn);
    if (kept) return kept;
    const make = (signal: AbortSignal) => this.make(source, signal);
    const still = await this.cache.fetch(nameOf(source), make, { ...wish, kind: 'film' });
    await this.keep(source, still);
    return still;
  }

  /** Each first picture has a nonce of its own: one for both files would reveal parts of them. */
  async keep(film: FilmSource, still: Blob): Promise<void> {
    const { decryptKey } = film;
    const nonce = generate64RandomHexChars().slice(NONCE);
    const { encryptFile } = this.threads.runAlgorithmTask;
    const kept = decryptKey ? [nonce, await encryptFile(still, decryptKey, nonce)] : [still];
    await this.cache.putFile(nameOf(film), new Blob(kept));
  }

  private async find(film: FilmSource): Promise<Blob | undefined> {
    const kept = await this.cache.getCacheFile(nameOf(film));
    if (!kept || !film.decryptKey) return kept;
    const nonce = await kept.slice(0, NONCE).text();
    const { decryptFile } = this.threads.runAlgorithmTask;
    return decryptFile(kept.slice(NONCE), film.decryptKey, nonce);
  }

  private async make(source: FilmSource, signal: AbortSignal): Promise<Blob> {
    const isHere = await this.films.findOwn(source);
    const { still } = await (isHere
      ? this.lookAtWhole(source)
      : this.lookAtBeginning(source, signal));
    if (!still) throw noStill('This device cannot show the film');
    return still;
  }

  private async lookAtWhole(source: FilmSource): Promise<FilmFacts> {
    return this.threads.runAlgorithmTask.lookAtFilm(await this.films.fetchWhole(source));
  }

  private async lookAtBeginning(source: FilmSource, signal: AbortSignal): Promise<FilmFacts> {
    const { locked, player } = await this.films.find(source);
    const isSmall = locked.size > 0 && locked.size <= MOST;
    if (!locked.hasParts && isSmall) return this.lookAtWhole(source);
    if (!locked.hasParts) throw noStill('The film is too large for a still');
    let rest = MOST;
    const read = async (start: number, end: number) => {
      signal.throwIfAborted();
      rest -= end - start;
      if (rest < 0) throw noStill('There is too much before the first picture');
      return new Uint8Array(await new Response(await player.read(start, end)).arrayBuffer());
    };
    try {
      return await this.threads.runAlgorithmTask.lookAtParts(player.size, read);
    } catch (error) {
      if (nameOfError(error) !== 'UnsupportedInputFormatError') throw error;
      // The film may be locked in another way, and then only the whole of it can be unlocked.
      if (isSmall) return this.lookAtWhole(source);
      throw noStill('This is no film, or it is locked in another way');
    }
  }
}

function nameOf({ fileId, url }: FilmSource): string {
  return nameOfStill(fileId || url);
}

function noStill(message: string): Failure {
  return new Failure('NoStillError', message);
}
