import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { OpenPicture } from '../../platform/OpenPicture.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import type { Films } from './Films.ts';
import type { KnCacheManager } from './KnCacheManager.ts';

/** In bytes, when decoded. Otherwise a single message could fill the phone's memory. */
const LARGEST_INLINE_PICTURE = 10_485_760;
/** Pictures that stay in memory after they were shown: enough to scroll back in a long list, or past some photos. */
const MOST_THUMBNAILS = 200;
const MOST_WHOLE = 20;

export interface PictureSource {
  /** An address, or the picture itself as "data:image/…;base64,…". Anything else is refused. */
  url: string;
  /** Used instead of `url`: the file's name in the circle's cache on this device. */
  fileId?: string;
  decryptKey?: string;
  decryptNonce?: string;
  /** The file is a film, and its first picture is meant. */
  isFilm?: boolean;
  /** A small copy, this wide and high in pixels, for lists. */
  thumbnail?: number;
}

export interface ShownPicture {
  /** For an `<img>`. Fails when there is no picture; the next call of `show` tries again. */
  readonly address: Promise<string>;
  /** Has to be called when the picture is no longer on the screen. */
  leave(): void;
}

interface Known {
  readonly address: Promise<string>;
  readonly isWhole: boolean;
  viewers: number;
}

/** Makes addresses of pictures for `<img>`. So the page itself loads nothing from other servers. */
export class Pictures {
  private readonly shown = new Map<string, Known>();
  private readonly inTurn = oneAfterTheOther();

  constructor(
    private readonly cache: KnCacheManager,
    private readonly films: () => Promise<Films>,
    private readonly threads: ThreadPoolManager,
    private readonly openPicture: OpenPicture,
    private readonly signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => this.forgetAll());
  }

  /** Returns the same address wherever the picture is shown. `file` is the unlocked picture, if the caller has it. */
  show(source: PictureSource, file?: Blob): ShownPicture {
    const { url, fileId = '', decryptKey = '', decryptNonce = '', thumbnail = 0 } = source;
    const id = [url, fileId, decryptKey, decryptNonce, thumbnail, source.isFilm].join(' ');
    const picture = this.shown.get(id) ?? {
      address: this.addressOf(source, file),
      isWhole: !thumbnail,
      viewers: 0,
    };
    this.shown.delete(id);
    this.shown.set(id, picture); // the latest come last
    picture.viewers++;
    picture.address.catch(() => {
      if (this.shown.get(id) === picture) this.shown.delete(id);
    });
    return {
      address: picture.address,
      leave: () => {
        picture.viewers--;
        this.forgetOldest();
      },
    };
  }

  private async addressOf(source: PictureSource, file: Blob | undefined): Promise<string> {
    this.signal.throwIfAborted();
    if (file) return this.openPicture(file);
    const { thumbnail } = source;
    return thumbnail ? this.openThumbnail(source, thumbnail) : this.open(source, this.openPicture);
  }

  /** Opens the picture's file, to save or copy it for example. */
  async open<Opened>(
    source: PictureSource,
    open: (picture: Blob) => Promise<Opened>,
  ): Promise<Opened> {
    this.signal.throwIfAborted();
    if (source.isFilm) return open(await (await this.films()).stillOf(source));
    const { url, fileId, decryptKey, decryptNonce } = source;
    const { decryptFile } = this.threads.runAlgorithmTask;
    if (decryptKey) this.threads.startAlgorithm(); // so that the picture need not wait for its thread, too
    const unlock = async (file: Blob) =>
      open(decryptKey ? await decryptFile(file, decryptKey, decryptNonce) : file);
    if (fileId) {
      const file = await this.cache.getCacheFile(fileId);
      if (!file) throw new Error('The picture is not on this device any more');
      return unlock(file);
    }
    if (url.startsWith('data:')) return open(await decodeBase64(url));
    if (!/^(https?|s3):\/\//.test(url)) throw new Error('This is no picture');
    return this.cache.getSingleFile(url, unlock);
  }

  /** Makes thumbnails of locked pictures anew each time, so that none is stored unlocked. */
  private async openThumbnail(source: PictureSource, size: number): Promise<string> {
    const name = `${source.url}_thumb_${size}x${size}`;
    const isKept = !source.decryptKey && /^(https?|s3):/.test(source.url);
    const kept = isKept && (await this.cache.getCacheFile(name));
    if (kept) return URL.createObjectURL(kept);
    const thumbnail = await this.open(source, (picture) => this.reduce(picture, size));
    if (isKept) await this.cache.putFile(name, thumbnail);
    return URL.createObjectURL(thumbnail);
  }

  /** One picture after the other: a whole photo takes fifty megabytes of memory. */
  private reduce(picture: Blob, size: number): Promise<Blob> {
    return this.inTurn(async () => {
      this.signal.throwIfAborted();
      URL.revokeObjectURL(await this.openPicture(picture)); // fails when it is too large for that
      return this.threads.runAlgorithmTask.reducePicture(picture, size);
    });
  }

  /** Draws a picture for a `<canvas>`, `scale` times as wide and high as it is. */
  draw(picture: Blob, scale: number): Promise<ImageBitmap> {
    return this.inTurn(() => this.threads.runAlgorithmTask.drawPicture(picture, scale));
  }

  /** Revokes the oldest addresses: until then each keeps its picture in memory. */
  private forgetOldest(): void {
    const unseen = [...this.shown].filter(([, { viewers }]) => !viewers);
    const whole = unseen.filter(([, { isWhole }]) => isWhole);
    const thumbnails = unseen.filter(([, { isWhole }]) => !isWhole);
    const oldest = [...whole.slice(0, -MOST_WHOLE), ...thumbnails.slice(0, -MOST_THUMBNAILS)];
    for (const [id] of oldest) this.forget(id);
  }

  private forgetAll(): void {
    for (const id of [...this.shown.keys()]) this.forget(id);
  }

  private forget(id: string): void {
    this.shown.get(id)?.address.then(URL.revokeObjectURL, () => {});
    this.shown.delete(id);
  }
}

async function decodeBase64(text: string): Promise<Blob> {
  const [, type = '', data = ''] = /^data:(image\/[\w.+-]+);base64,([\w+/=]+)$/.exec(text) ?? [];
  const size = Math.floor(data.replace(/={1,2}$/, '').length * 0.75);
  if (!type || size > LARGEST_INLINE_PICTURE) throw new Error('This is no picture');
  return (await fetch(`data:${type};base64,${data}`)).blob();
}
