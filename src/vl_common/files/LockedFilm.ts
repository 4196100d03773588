import { Failure } from '../../platform/Failure.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { FilmParts } from './FilmParts.ts';
import { checkAnswer } from './KnCacheManager.ts';
import { LARGEST_FILES } from './largestFiles.ts';

/** In bytes. When so much has come, it is written to the disk. */
const PART = 2 ** 20;
/** In milliseconds. */
const LONGEST_STANDSTILL = 60_000;

export type Bytes = Uint8Array<ArrayBuffer>;

/** Asks the server for a part, in HTTP's words: "bytes=0-". */
export type AskForPart = (range: string, signal?: AbortSignal) => Promise<Response>;

/** A film as it lies on its server. Each part of it is downloaded once, and read from the disk from then on. */
export class LockedFilm {
  /** Whether all of it is here. */
  readonly isWhole: ValueNotifier<boolean>;

  static async find(parts: FilmParts, ask: AskForPart): Promise<LockedFilm> {
    if (parts.size) return new LockedFilm(parts.size, true, parts, ask);
    // Browsers hide the header with the whole size from other sites, and show only how much follows. So this requests
    // all of the film, and cancels it.
    const response = await ask('bytes=0-');
    await response.body?.cancel();
    checkAnswer(response);
    const size = Number(response.headers.get('content-length'));
    const film = new LockedFilm(size, response.status === 206 && size > 0, parts, ask);
    if (film.isKept) await parts.note({ size }).catch(console.warn);
    return film;
  }

  private constructor(
    /** 0 when the server does not tell. */
    readonly size: number,
    /** Without parts the film can only be downloaded whole. */
    readonly hasParts: boolean,
    readonly parts: FilmParts,
    private readonly ask: AskForPart,
  ) {
    this.isWhole = new ValueNotifier(parts.isWhole);
  }

  /**
   * Returns what lies from one byte up to another, which is not among it. Fails when nothing comes: players know at once what
   * that means, and would wait for long if the stream broke off.
   */
  async read(start: number, end: number): Promise<ReadableStream<Bytes>> {
    const ending = new AbortController();
    const bytes = this.bytes(start, end, ending.signal);
    const first = await bytes.next();
    return new ReadableStream({
      start(stream) {
        if (!first.done) stream.enqueue(first.value);
      },
      async pull(stream) {
        const { value, done } = await bytes.next();
        if (done) stream.close();
        else stream.enqueue(value);
      },
      async cancel() {
        ending.abort();
        await bytes.return(undefined);
      },
    });
  }

  /** Returns all of it, and downloads only what is missing. Nothing if the device has no room for that. */
  async complete(): Promise<Blob | undefined> {
    const { parts, size } = this;
    while (this.isKept && !parts.isWhole) {
      const { firstGap: start } = parts;
      const gap = await this.read(start, parts.endOfGap(start, size));
      await gap.pipeTo(new WritableStream());
      if (parts.firstGap === start) return undefined;
    }
    return parts.whole();
  }

  private async *bytes(start: number, end: number, signal: AbortSignal): AsyncGenerator<Bytes> {
    for (let position = start; position < end; ) {
      const kept = (await this.parts.read(position))?.slice(0, Math.min(PART, end - position));
      const gapEnd = this.parts.endOfGap(position, end);
      if (kept) yield new Uint8Array(await kept.arrayBuffer());
      else yield* this.download(position, gapEnd, signal);
      position = kept ? position + kept.size : gapEnd;
    }
  }

  private async *download(start: number, end: number, signal: AbortSignal): AsyncGenerator<Bytes> {
    const response = await soon(this.ask(`bytes=${start}-${end - 1}`, signal));
    checkAnswer(response);
    const reader = response.body?.getReader();
    if (response.status !== 206 || !reader) throw new Error('The server gives no parts');
    let part: Bytes[] = [];
    let partStart = start;
    let position = start;
    const keep = async () => {
      const [from, content] = [partStart, new Blob(part)];
      [partStart, part] = [position, []];
      if (content.size) await this.keep(from, content);
    };
    try {
      while (position < end) {
        const { value, done } = await soon(reader.read());
        if (done) throw new Error('The server has sent too little');
        const bytes = Uint8Array.from(value.subarray(0, end - position)); // it may send without end
        part.push(bytes);
        position += bytes.length;
        yield bytes;
        if (position - partStart >= PART) await keep();
      }
    } finally {
      reader.cancel().catch(() => {}); // the connection may be lost
      await keep();
    }
  }

  /** A larger film could never be checked. */
  private get isKept(): boolean {
    return this.hasParts && this.size <= LARGEST_FILES.film;
  }

  private async keep(start: number, part: Blob): Promise<void> {
    if (!this.isKept) return;
    await this.parts.keep(start, part).catch(console.warn); // it can be downloaded again
    this.isWhole.value = this.parts.isWhole;
  }
}

async function soon<Answer extends object>(answer: Promise<Answer>): Promise<Answer> {
  const given = await inTime(answer, LONGEST_STANDSTILL);
  if (!given) throw new Failure('SilentFileServerError', 'The file server does not answer');
  return given;
}
