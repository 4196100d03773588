import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { Failure } from '../../platform/Failure.ts';
import type { Files } from '../../platform/Files.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { Downloads, type Viewer } from './Downloads.ts';
import { fileNameOf } from './fileNameOf.ts';
import { type FileKind, LARGEST_FILES } from './largestFiles.ts';
import type { S3Credentials } from './S3Credentials.ts';
import { whileMoving } from './servers/whileMoving.ts';

const HOUR = 3_600_000;
/** The names of failures that won't change soon, and for how many milliseconds the server is not asked again. */
const LASTING = new Map([
  ['GoneFileError', HOUR], // some servers need a while until they have what was sent
  ['LargeFileError', 24 * HOUR],
  ['NoStillError', 24 * HOUR],
]);
/** In milliseconds. After the first one a file is asked for again: its connection may have died without a word. */
const STANDSTILLS = { first: 20_000, last: 40_000 };
/** What servers answer when they have lost a file. */
const GONE = [404, 410];

export interface Wish {
  kind: FileKind;
  /** Where it is shown. Without this it is wanted until the user leaves the circle. */
  viewer?: Viewer | undefined;
  /** Somebody has tapped: the server is asked again, though it didn't have the file a while ago. */
  isUrgent?: boolean | undefined;
}

/** Downloads files, and keeps them in a folder of the circle until the circle is deleted. */
export class KnCacheManager {
  private readonly downloads = new Downloads();
  /** Files that are here, but not on the disk yet. */
  private readonly fresh = new Map<string, Blob>();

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
  async getSingleFile<Opened>(
    url: string,
    open: (file: Blob) => Promise<Opened>,
    wish: Wish,
  ): Promise<Opened> {
    // Others have written it. A name would lead to a file of this device, and browsers also follow what only looks like no
    // address, such as one that begins with a blank.
    if (!/^(https?|s3):\/\//.test(url)) throw new Error('This is no address of a file');
    const stored = await this.getCacheFile(url);
    if (stored) return open(stored);
    const download = async (signal: AbortSignal) => {
      const file = await this.download(url, wish.kind, signal);
      this.fresh.set(url, file);
      return file;
    };
    const file = await this.fetch(url, download, wish);
    const forget = () => this.fresh.delete(url);
    try {
      const opened = await open(file);
      void this.putFile(url, file).finally(forget); // a photo is shown before it is on the disk
      return opened;
    } catch (error) {
      forget();
      throw error;
    }
  }

  /** Runs a download when it is its turn. See `Downloads`. */
  fetch(
    name: string,
    download: (signal: AbortSignal) => Promise<Blob>,
    { kind, viewer = this.core.circle.work, isUrgent }: Wish,
  ): Promise<Blob> {
    const note = `${name} failed as ${kind}`;
    const run = async (ending: AbortSignal) => {
      if (!isUrgent) await this.failAsBefore(note);
      try {
        return await download(ending);
      } catch (error) {
        const { name, message } = Object(error);
        if (LASTING.has(name))
          await this.putFile(note, new Blob([JSON.stringify({ name, message, time: Date.now() })]));
        throw error;
      }
    };
    return this.downloads.fetch(name, run, viewer);
  }

  private async failAsBefore(note: string): Promise<void> {
    const file = await this.getCacheFile(note);
    if (!file) return;
    const { name, message, time } = JSON.parse(await file.text());
    const age = Date.now() - time;
    if (age >= 0 && age < (LASTING.get(name) ?? 0)) throw new Failure(name, message);
  }

  async getCacheFile(url: string): Promise<Blob | undefined> {
    const read = () => this.files.read(this.pathOf(url)).catch(() => undefined);
    const file = this.fresh.get(url) ?? (await read());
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
  async askForPart(url: string, range: string, signal?: AbortSignal): Promise<Response> {
    const address = await this.addressOf(url);
    const request = { headers: { range }, signal: this.orLeaving(signal) };
    return this.core.circle.needs.httpFetch(address, request);
  }

  /** Returns a signal for when somebody doesn't need the answer any more, or leaves the circle. */
  private orLeaving(signal?: AbortSignal): AbortSignal {
    const { work } = this.core.circle;
    return signal ? AbortSignal.any([signal, work.signal]) : work.signal;
  }

  /** Returns a file that is not stored. */
  async download(url: string, kind: FileKind, signal?: AbortSignal): Promise<Blob> {
    const { needs } = this.core.circle;
    const address = await this.addressOf(url);
    const read = async (ending: AbortSignal, moved: () => void) => {
      const response = await needs.httpFetch(address, { signal: ending });
      checkAnswer(response);
      return readWithin(LARGEST_FILES[kind], response, moved);
    };
    const leaving = this.orLeaving(signal);
    try {
      return await whileMoving(address, leaving, read, STANDSTILLS.first);
    } catch (error) {
      if (nameOfError(error) !== 'SilentFileServerError') throw error;
      return whileMoving(address, leaving, read, STANDSTILLS.last);
    }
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

  private pathOf(url: string): string {
    return `${this.folder}/${fileNameOf(url)}`;
  }
}

export function checkAnswer({ ok, status }: Response): void {
  if (ok) return;
  const message = `The file is not there (${status})`;
  throw GONE.includes(status) ? new Failure('GoneFileError', message) : new Error(message);
}

async function readWithin(
  largest: number,
  { body, headers }: Response,
  moved: () => void,
): Promise<Blob> {
  const tooLarge = new Failure('LargeFileError', 'The file is too large');
  if (Number(headers.get('content-length')) > largest) {
    await body?.cancel();
    throw tooLarge;
  }
  let size = 0;
  const counted = body?.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      async transform(part, rest) {
        moved();
        size += part.length;
        if (size > largest) throw tooLarge;
        rest.enqueue(part);
        await nextTask(); // a fast server would hold up the page
      },
    }),
  );
  try {
    return await new Response(counted, { headers }).blob();
  } catch (error) {
    throw size > largest ? tooLarge : error; // browsers only say that it failed
  }
}
