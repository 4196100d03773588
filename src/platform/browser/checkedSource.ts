import { CustomSource, type CustomSourceOptions, type Source } from 'mediabunny';
import type { ReadPart } from '../FilmFacts.ts';

/** As many pictures and pieces of sound as a film of two hours has. */
const MOST_PIECES = 500_000;
/** `Input` refuses longer lists by itself. */
const LONGEST_LIST = 2 ** 20;
/** In bytes: the name of a list, four other bytes, and how many pieces it has. */
const HEAD = 12;

/** Has one letter for each byte. */
const bytewise = new TextDecoder('latin1');

/**
 * Lets `Input` read a film or a voice that others may have made. In an MP4, a list of a few bytes can promise a million
 * pieces, and `Input` makes an object for each: three kilobytes of such lists would fill the memory, and take minutes. So
 * reading fails where more are promised than any film has.
 */
export function checkedSource(
  size: number,
  read: ReadPart,
  options: Pick<CustomSourceOptions, 'prefetchProfile'> = {},
): Source {
  let pieces = 0;
  return new CustomSource({
    ...options,
    getSize: () => size,
    async read(start, end) {
      // A list may begin in one part and go on in the next.
      const first = Math.max(0, start - HEAD);
      const bytes = await read(first, Math.min(size, end + HEAD));
      pieces += countPieces(bytes);
      if (pieces > MOST_PIECES) throw new Error('No film has as many pictures');
      return bytes.subarray(start - first, end - first);
    },
  });
}

/** The same for a file that is here. */
export function checkedFile(file: Blob): Source {
  const read: ReadPart = async (start, end) =>
    new Uint8Array(await file.slice(start, end).arrayBuffer());
  return checkedSource(file.size, read, { prefetchProfile: 'fileSystem' });
}

function countPieces(bytes: Uint8Array): number {
  const text = bytewise.decode(bytes);
  const { buffer, byteOffset, byteLength } = bytes;
  const numbers = new DataView(buffer, byteOffset, byteLength);
  let count = 0;
  for (let list = text.indexOf('trun'); list >= 0; list = text.indexOf('trun', list + 1)) {
    const length = list + HEAD <= bytes.length ? numbers.getUint32(list + 8) : 0;
    if (length <= LONGEST_LIST) count += length;
  }
  return count;
}
