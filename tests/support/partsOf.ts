import type { AskForPart } from '../../src/vl_common/files/LockedFilm.ts';

/** A server that gives any part of a file, a few bytes at a time. A hostile one never stops. */
export function partsOf(file: Blob, { isEndless = false } = {}): AskForPart {
  return async (range) => {
    const [, from = '0', to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
    const part = file.slice(Number(from), to ? Number(to) + 1 : file.size);
    const bytes = new Uint8Array(await part.arrayBuffer());
    let at = 0;
    const body = new ReadableStream<Uint8Array>({
      pull(stream) {
        if (at < bytes.length) stream.enqueue(bytes.slice(at, at + 7));
        else if (isEndless) stream.enqueue(new Uint8Array(7));
        else stream.close();
        at += 7;
      },
    });
    return new Response(body, { status: 206, headers: { 'content-length': String(part.size) } });
  };
}
