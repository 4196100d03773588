/** In bytes. Reading a larger file at once takes several times its size, and a phone may end the app for that. */
export const MOST_AT_ONCE = 8 * 2 ** 20;
/** In bytes. */
const PART = 4 * 2 ** 20;

/** Reads a large file bit by bit. */
export async function* readInParts(file: Blob): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (let position = 0; position < file.size; position += PART)
    yield new Uint8Array(await file.slice(position, position + PART).arrayBuffer());
}
