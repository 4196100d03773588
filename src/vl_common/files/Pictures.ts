import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { OpenPicture } from '../../platform/OpenPicture.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Viewer } from './Downloads.ts';
import type { Films } from './Films.ts';
import type { KnCacheManager, Wish } from './KnCacheManager.ts';

/** In bytes, when decoded. Otherwise a single message could fill the phone's memory. */
const LARGEST_INLINE_PICTURE = 10_485_760;
/** Pictures that stay in memory after they were shown: enough to scroll back in a long list, or past some photos. */
const MOST_THUMBNAILS = 200;
const MOST_WHOLE = 20;
/**
 * So many profile photos of one person are downloaded during a stay. A program could send a new one each second, of eight
 * megabytes, and use up the data that people pay for.
 */
const MOST_FACES = 10;

export interface PictureSource {
  /** An address, or the picture itself as "data:image/…;base64,…". Anything else is refused. */
  url: string;
  /** Used instead of `url`: the file's name in the circle's cache on this device. */
  fileId?: string;
  decryptKey?: string;
  decryptNonce?: string;
  /** The file is a film, and its first picture is meant. */
  isFilm?: boolean;
  /** A small copy of a profile photo, this wide and high in pixels, for lists. */
  thumbnail?: number;
  /** The id of the person whose profile photo it is. */
  owner?: string;
  /** Somebody has opened it: it is as sharp as the device's memory allows, and asked for though it was not there before. */
  isOpened?: boolean;
}

export interface ShownPicture {
  /** For an `<img>`. Fails when there is no picture; the next call of `show` tries again. */
  readonly address: Promise<string>;
  /** Tells whether its place is on the screen, or only near it. Until then it counts as seen. */
  see(isSeen: boolean): void;
  /** Has to be called when the picture is no longer needed there. */
  leave(): void;
}

interface Known {
  readonly address: Promise<string>;
  readonly isWhole: boolean;
  /** Aborted when nobody looks at it any more before it is here. */
  readonly leaving: AbortController;
  readonly isSeen: ValueNotifier<boolean>;
  isHere: boolean;
  viewers: number;
}

/** Makes addresses of pictures for `<img>`. So the page itself loads nothing from other servers. */
export class Pictures {
  private readonly shown = new Map<string, Known>();
  /** The addresses of the profile photos that were asked for, by their owner. */
  private readonly faces = new Map<string, Set<string>>();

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
    const { url, fileId, decryptKey, decryptNonce, isFilm, thumbnail, isOpened } = source;
    const id = [url, fileId, decryptKey, decryptNonce, isFilm, thumbnail, isOpened].join(' ');
    const picture = this.shown.get(id) ?? this.begin(source, file);
    this.shown.delete(id);
    this.shown.set(id, picture); // the latest come last
    picture.viewers++;
    picture.address.catch(() => this.forget(id, picture));
    return {
      address: picture.address,
      see: (isSeen) => {
        picture.isSeen.value = isSeen;
      },
      leave: () => {
        picture.viewers--;
        if (!picture.viewers && !picture.isHere) {
          picture.leaving.abort();
          this.forget(id, picture);
        }
        this.forgetOldest();
      },
    };
  }

  private begin(source: PictureSource, file: Blob | undefined): Known {
    const leaving = new AbortController();
    const isSeen = new ValueNotifier(true);
    const picture = {
      address: this.addressOf(source, file, { signal: leaving.signal, isSeen }),
      isWhole: !source.thumbnail,
      leaving,
      isSeen,
      isHere: !!file,
      viewers: 0,
    };
    const arrive = () => {
      picture.isHere = true;
    };
    picture.address.then(arrive, () => {});
    return picture;
  }

  private async addressOf(
    source: PictureSource,
    file: Blob | undefined,
    viewer: Viewer,
  ): Promise<string> {
    this.signal.throwIfAborted();
    const { thumbnail, isOpened } = source;
    const open = (picture: Blob) => this.openPicture(picture, isOpened ? 'opened' : 'shown');
    if (file) return open(file);
    const wish = { viewer, isUrgent: isOpened };
    if (!thumbnail) return this.open(source, open, wish);
    return this.openThumbnail(source, thumbnail, wish);
  }

  /** Opens the picture's file, to save or copy it for example. */
  async open<Opened>(
    source: PictureSource,
    open: (picture: Blob) => Promise<Opened>,
    wish: Omit<Wish, 'kind'> = { isUrgent: true },
  ): Promise<Opened> {
    this.signal.throwIfAborted();
    if (source.isFilm) return open(await (await this.films()).stills.stillOf(source, wish));
    const { url, fileId, decryptKey, decryptNonce, thumbnail } = source;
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
    return this.cache.getSingleFile(url, unlock, { ...wish, kind: thumbnail ? 'face' : 'photo' });
  }

  /** Makes thumbnails of locked pictures anew each time, so that none is stored unlocked. */
  private async openThumbnail(
    source: PictureSource,
    size: number,
    wish: Omit<Wish, 'kind'>,
  ): Promise<string> {
    const name = thumbnailName(source.url, size);
    const isKept = !source.decryptKey && /^(https?|s3):/.test(source.url);
    const kept = isKept && (await this.cache.getCacheFile(name));
    if (kept) return URL.createObjectURL(kept);
    this.noteFace(source);
    const reduce = async (picture: Blob) => {
      URL.revokeObjectURL(await this.openPicture(picture, 'drawn'));
      return this.threads.runAlgorithmTask.reducePicture(picture, size);
    };
    const thumbnail = await this.open(source, reduce, wish);
    if (isKept) await this.cache.putFile(name, thumbnail);
    return URL.createObjectURL(thumbnail);
  }

  /** Fails when its owner has had too many. One that could not be loaded may be tried again. */
  private noteFace({ owner, url }: PictureSource): void {
    if (!owner) return;
    const faces = this.faces.get(owner) ?? new Set();
    if (!faces.has(url) && faces.size >= MOST_FACES)
      throw new Error('Its owner changes their photo all the time');
    this.faces.set(owner, faces.add(url));
  }

  /** Draws a picture for a `<canvas>`, `scale` times as wide and high as it is. */
  draw(picture: Blob, scale: number): Promise<ImageBitmap> {
    return this.threads.runAlgorithmTask.drawPicture(picture, scale);
  }

  /** Revokes the oldest addresses: until then each keeps its picture in memory. */
  private forgetOldest(): void {
    const unseen = [...this.shown].filter(([, { viewers }]) => !viewers);
    const whole = unseen.filter(([, { isWhole }]) => isWhole);
    const thumbnails = unseen.filter(([, { isWhole }]) => !isWhole);
    const oldest = [...whole.slice(0, -MOST_WHOLE), ...thumbnails.slice(0, -MOST_THUMBNAILS)];
    for (const [id, picture] of oldest) this.forget(id, picture);
  }

  private forgetAll(): void {
    for (const [id, picture] of [...this.shown]) this.forget(id, picture);
  }

  private forget(id: string, picture: Known): void {
    if (this.shown.get(id) !== picture) return; // the next one is there already
    this.shown.delete(id);
    picture.address.then(URL.revokeObjectURL, () => {});
  }
}

/** Returns under which name the small copy of a profile photo is kept. */
export function thumbnailName(url: string, size: number): string {
  return `${url}_thumb_${size}x${size}`;
}

async function decodeBase64(text: string): Promise<Blob> {
  const [, type = '', data = ''] = /^data:(image\/[\w.+-]+);base64,([\w+/=]+)$/.exec(text) ?? [];
  const size = Math.floor(data.replace(/={1,2}$/, '').length * 0.75);
  if (!type || size > LARGEST_INLINE_PICTURE) throw new Error('This is no picture');
  return (await fetch(`data:${type};base64,${data}`)).blob();
}
