import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Files } from '../../platform/Files.ts';
import type { S3Credentials } from './S3Credentials.ts';
import { whileMoving } from './servers/whileMoving.ts';

const MOST_DOWNLOADS = 10;
/** In milliseconds. A download that takes longer lets the next one begin. */
const SLOW = 10_000;
/** In bytes. Larger downloads are given up: a hostile server may send data without end. */
export const LARGEST_FILE = 100 * 2 ** 20;

/** Downloads files, and keeps them in a folder of the circle until the circle is deleted. */
export class KnCacheManager {
  private readonly downloads = new Map<string, Promise<Blob>>();
  private readonly waiting: (() => void)[] = [];
  private running = 0;

  constructor(
    private readonly core: ChatCoreManager,
    private readonly credentials: S3Credentials,
    private readonly files: Files,
    private readonly folder: string,
  ) {}

  /**
   * Opens the stored file, or else downloads it. A file that cannot be opened is not stored: the server may have sent
   * an error page, and may send the right file the next time.
   */
  async getSingleFile<Opened>(url: string, open: (file: Blob) => Promise<Opened>): Promise<Opened> {
    const stored = await this.getCacheFile(url);
    if (stored) return open(stored);
    const download = this.downloads.get(url) ?? this.inTurn(() => this.download(url));
    this.downloads.set(url, download);
    const forget = () => this.downloads.delete(url);
    try {
      const file = await download;
      const opened = await open(file);
      void this.putFile(url, file).finally(forget); // a photo is shown before it is on the disk
      return opened;
    } catch (error) {
      forget();
      throw error;
    }
  }

  async getCacheFile(url: string): Promise<Blob | undefined> {
    const file = await this.files.read(this.pathOf(url)).catch(() => undefined);
    return file?.size ? file : undefined;
  }

  /** Stores a file that can be downloaded or made again. Does not fail on a full disk. */
  async putFile(url: string, file: Blob): Promise<void> {
    if (this.core.circle.work.signal.aborted) return; // the folder may be deleted by now, and would come back
    await this.keepFile(url, file).catch((error) => {
      console.warn('A file could not be kept:', error);
    });
  }

  /** Stores a file that exists nowhere else. When this resolves it is on the disk. Fails on a full disk. */
  keepFile(name: string, file: Blob): Promise<void> {
    return this.core.circle.work.track(this.files.write(this.pathOf(name), file));
  }

  async removeFile(name: string): Promise<void> {
    await this.files.remove(this.pathOf(name));
  }

  /** Requests a part of a file, which is not stored. `range` is written as in HTTP: "bytes=0-". */
  async askForPart(url: string, range: string): Promise<Response> {
    const { needs, work } = this.core.circle;
    const address = await this.addressOf(url);
    return needs.httpFetch(address, { headers: { range }, signal: work.signal });
  }

  private async download(url: string): Promise<Blob> {
    const { needs, work } = this.core.circle;
    const address = await this.addressOf(url);
    return whileMoving(address, work.signal, async (signal, moved) => {
      const response = await needs.httpFetch(address, { signal });
      if (!response.ok) throw new Error(`The file is not there (${response.status})`);
      return withinLimits(response, moved).blob();
    });
  }

  private async addressOf(url: string): Promise<string> {
    return url.startsWith('s3://') ? this.presign(url) : url;
  }

  private async presign(url: string): Promise<string> {
    const { getPresignedUrl, parseS3Url } = await import('./servers/MinioUploader.ts');
    const place = parseS3Url(url);
    if (!place) throw new Error(`Invalid s3:// URL: ${url}`);
    const config = await this.credentials.current();
    if (config?.bucket !== place.bucket)
      throw new Error(`Failed to generate presigned URL for: ${url}`);
    return getPresignedUrl(config, place.objectName);
  }

  private async inTurn<Result>(run: () => Promise<Result>): Promise<Result> {
    if (this.running >= MOST_DOWNLOADS)
      await new Promise<void>((resolve) => this.waiting.push(resolve));
    this.running++;
    let isCounted = true;
    const letNextOneIn = () => {
      if (!isCounted) return;
      isCounted = false;
      this.running--;
      this.waiting.shift()?.();
    };
    const timer = setTimeout(letNextOneIn, SLOW);
    try {
      return await run();
    } finally {
      clearTimeout(timer);
      letNextOneIn();
    }
  }

  /** Returns a hash as the file's name, since not every character of an address can stand there. */
  private pathOf(url: string): string {
    return `${this.folder}/${bytesToHex(sha256(utf8ToBytes(url)))}`;
  }
}

function withinLimits({ body, headers }: Response, moved: () => void): Response {
  let size = 0;
  const counted = body?.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      transform(part, rest) {
        moved();
        size += part.length;
        if (size > LARGEST_FILE) throw new Error('The file is too large');
        rest.enqueue(part);
      },
    }),
  );
  return new Response(counted, { headers });
}
