import type { PartedFile } from '../../platform/PartedFile.ts';
import { inBlocks } from './inBlocks.ts';
import { BLOCK, partOpener } from './partOpener.ts';

/** In bytes: what `encryptFile` adds to a file. */
const PROOF = 16;

/** Asks the server for a part, in HTTP's words: "bytes=0-". */
export type AskForPart = (range: string) => Promise<Response>;

/** A film on its server. Only the parts that are watched are downloaded. */
export class RemoteFilm implements PartedFile {
  private constructor(
    /** 0 when the server does not tell. */
    readonly size: number,
    /** Without parts the film can only be fetched whole. */
    readonly hasParts: boolean,
    private readonly ask: AskForPart,
    private readonly open: Awaited<ReturnType<typeof partOpener>>,
  ) {}

  /** Without a key it is not locked. */
  static async find(ask: AskForPart, key?: string, nonce?: string): Promise<RemoteFilm> {
    // Browsers hide the header with the whole size from other sites, and show only how much follows. So this requests
    // all of the film, and cancels it.
    const { ok, status, headers, body } = await ask('bytes=0-');
    await body?.cancel();
    if (!ok) throw new Error(`The film is not there (${status})`);
    const size = Math.max(0, Number(headers.get('content-length')) - (key ? PROOF : 0));
    const open = key
      ? await partOpener(key, nonce)
      : async (_position: number, part: Bytes) => part;
    return new RemoteFilm(size, status === 206 && size > 0, ask, open);
  }

  async read(start: number, end: number): Promise<ReadableStream<Uint8Array>> {
    let position = start - (start % BLOCK);
    const { status, body } = await this.ask(`bytes=${position}-${end - 1}`);
    if (status !== 206 || !body) throw new Error(`The server gives no part (${status})`);
    const opening = new TransformStream<Bytes, Uint8Array>({
      transform: async (locked, opened) => {
        const part = await this.open(position, locked);
        opened.enqueue(part.subarray(Math.max(0, start - position)));
        position += locked.length;
      },
    });
    return body.pipeThrough(inBlocks(BLOCK)).pipeThrough(opening);
  }
}

type Bytes = Uint8Array<ArrayBuffer>;
