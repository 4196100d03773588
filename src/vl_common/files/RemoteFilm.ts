import { hexToBytes } from '@noble/hashes/utils.js';
import { BLOCK, nonceOf, PartCipher } from '../../chatcore/common/thread/PartCipher.ts';
import type { PartedFile } from '../../platform/PartedFile.ts';
import { inBlocks } from './inBlocks.ts';
import type { Bytes, LockedFilm } from './LockedFilm.ts';

/** In bytes: what `encryptFile` adds to a file. */
const PROOF = 16;

/** A film for the player, which gets only the parts that it asks for. */
export class RemoteFilm implements PartedFile {
  readonly size: number;

  /** Without a key it is not locked. */
  static async unlock(locked: LockedFilm, key?: string, nonce = ''): Promise<RemoteFilm> {
    if (!key) return new RemoteFilm(locked, 0, async (_, part) => part);
    const cipher = await PartCipher.create(hexToBytes(key), nonceOf(nonce));
    return new RemoteFilm(locked, PROOF, (position, part) => cipher.change(position, part));
  }

  private constructor(
    private readonly locked: LockedFilm,
    proof: number,
    private readonly open: (position: number, part: Bytes) => Promise<Bytes>,
  ) {
    this.size = Math.max(0, locked.size - proof);
  }

  async read(start: number, end: number): Promise<ReadableStream<Uint8Array>> {
    let position = start - (start % BLOCK);
    // Nobody plays the proof behind the film, but without it some of the file would always be missing.
    const last = end === this.size ? this.locked.size : end;
    const locked = await this.locked.read(position, last);
    const opening = new TransformStream<Bytes, Uint8Array>({
      transform: async (part, opened) => {
        const bytes = await this.open(position, part);
        const [from, to] = [start, end].map((place) => Math.max(0, place - position));
        opened.enqueue(bytes.subarray(from, to));
        position += part.length;
      },
    });
    return locked.pipeThrough(inBlocks(BLOCK)).pipeThrough(opening);
  }
}
