import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { KnCacheManager } from './KnCacheManager.ts';
import { reducePicture } from './reducePicture.ts';

/** Decoded, so that nobody can fill the phone's memory with one message. */
const LARGEST_INLINE_PICTURE = 10_485_760;

export interface PictureSource {
  /** An address, or the picture itself as "data:image/…;base64,…". Anything else is refused. */
  url: string;
  decryptKey?: string;
  decryptNonce?: string;
  /** A small copy, this wide and high in pixels, for lists. */
  thumbnail?: number;
}

/** Gives pictures as addresses that an `<img>` can show. Nothing is loaded from outside by the page itself. */
export class Pictures {
  private readonly shown = new Map<string, Promise<string>>();

  constructor(
    private readonly cache: KnCacheManager,
    private readonly threads: ThreadPoolManager,
    signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => this.forgetAll());
  }

  /** The same address for everybody who shows the picture. Fails when there is none; the next one tries again. */
  show(source: PictureSource): Promise<string> {
    const { url, decryptKey = '', decryptNonce = '', thumbnail = 0 } = source;
    const id = [url, decryptKey, decryptNonce, thumbnail].join(' ');
    const known = this.shown.get(id);
    if (known) return known;
    const address = this.load(source).then((picture) => URL.createObjectURL(picture));
    this.shown.set(id, address);
    address.catch(() => this.shown.delete(id));
    return address;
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
    if (stored) return stored;
    const picture = await withType(await this.cache.getSingleFile(url));
    const thumbnail = await reducePicture(picture, size);
    if (thumbnail !== picture) await this.cache.putFile(name, thumbnail);
    return thumbnail;
  }

  private forgetAll(): void {
    for (const address of this.shown.values()) address.then(URL.revokeObjectURL, () => {});
    this.shown.clear();
  }
}

async function decodeBase64(text: string): Promise<Blob> {
  const [, type = '', data = ''] = /^data:(image\/[\w.+-]+);base64,([\w+/=]+)$/.exec(text) ?? [];
  if (!type || data.length * 0.75 > LARGEST_INLINE_PICTURE) throw new Error('This is no picture');
  return (await fetch(`data:${type};base64,${data}`)).blob();
}

/** Browsers recognise all kinds of pictures by themselves but this one. */
async function withType(file: Blob): Promise<Blob> {
  const start = (await file.slice(0, 200).text()).trimStart();
  const isSvg = start.startsWith('<svg') || (start.startsWith('<?xml') && start.includes('<svg'));
  return isSvg ? new Blob([file], { type: 'image/svg+xml' }) : file;
}
