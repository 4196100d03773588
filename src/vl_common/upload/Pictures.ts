import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { KnCacheManager } from './KnCacheManager.ts';

/** Decoded, so that nobody can fill the phone's memory with one message. */
const LARGEST_INLINE_PICTURE = 10_485_760;
/** Of those that nobody looks at any more: enough for the way back through a long list. */
const MOST_KEPT = 200;

export interface PictureSource {
  /** An address, or the picture itself as "data:image/…;base64,…". Anything else is refused. */
  url: string;
  decryptKey?: string;
  decryptNonce?: string;
  /** A small copy, this wide and high in pixels, for lists. */
  thumbnail?: number;
}

export interface ShownPicture {
  /** For an `<img>`. Fails when there is no picture; whoever comes next tries again. */
  readonly address: Promise<string>;
  /** For when it is not on the screen any more. */
  leave(): void;
}

interface Known {
  readonly address: Promise<string>;
  viewers: number;
}

/** Gives pictures as addresses that an `<img>` can show. Nothing is loaded from outside by the page itself. */
export class Pictures {
  private readonly shown = new Map<string, Known>();

  constructor(
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
    signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => this.forgetAll());
  }

  /** The same address for everybody who shows the picture. */
  show(source: PictureSource): ShownPicture {
    const { url, decryptKey = '', decryptNonce = '', thumbnail = 0 } = source;
    const id = [url, decryptKey, decryptNonce, thumbnail].join(' ');
    const picture = this.shown.get(id) ?? {
      address: this.load(source).then((loaded) => URL.createObjectURL(loaded)),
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

  private async load(source: PictureSource): Promise<Blob> {
    const { url, decryptKey, decryptNonce, thumbnail } = source;
    if (url.startsWith('data:')) return decodeBase64(url);
    if (!/^(https?|s3):\/\//.test(url)) throw new Error('This is no picture');
    if (thumbnail) return this.loadThumbnail(url, thumbnail);
    const file = await this.cache.getSingleFile(url);
    if (!decryptKey) return withType(file);
    return withType(
      await this.threads.runAlgorithmTask.decryptFile(file, decryptKey, decryptNonce),
    );
  }

  private async loadThumbnail(url: string, size: number): Promise<Blob> {
    const name = `${url}_thumb_${size}x${size}`;
    const stored = await this.cache.getCacheFile(name);
    if (stored) return withType(stored);
    const picture = await withType(await this.cache.getSingleFile(url));
    const thumbnail = await this.threads.runAlgorithmTask.reducePicture(picture, size);
    await this.cache.putFile(name, thumbnail);
    return thumbnail;
  }

  /** An address holds its picture in memory until it is revoked. */
  private forgetOldest(): void {
    if (this.shown.size <= MOST_KEPT) return;
    const unseen = [...this.shown.keys()].filter((id) => !this.shown.get(id)?.viewers);
    for (const id of unseen.slice(0, -MOST_KEPT)) this.forget(id);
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

/** Browsers recognise all kinds of pictures by themselves but this one. */
async function withType(file: Blob): Promise<Blob> {
  const start = (await file.slice(0, 200).text()).trimStart();
  const isSvg = start.startsWith('<svg') || (start.startsWith('<?xml') && start.includes('<svg'));
  return isSvg ? new Blob([file], { type: 'image/svg+xml' }) : file;
}
