/** Boxes that contain others. Some of these tell where the film was taken. */
const HOLDERS = ['moov', 'trak'];
const TELLTALES = ['udta', 'meta'];
const HEADER = 8;
/** In bytes. The index of a film of two hours has less. */
const LARGEST_INDEX = 32 * 2 ** 20;

/**
 * Returns the film without what the camera notes beside sound and picture, such as the place. These bytes are blanked,
 * not removed: the film's index says at which byte each picture begins. Only MP4 and QuickTime films are changed.
 */
export async function hidePlace(film: Blob): Promise<Blob> {
  const parts: BlobPart[] = [];
  let position = 0;
  while (position < film.size) {
    const head = await bytesOf(film.slice(position, position + 2 * HEADER));
    const { name, length } = readBox(head, 0, film.size - position) ?? {};
    if (!name || !length) break;
    const box = film.slice(position, position + length);
    const isIndex = HOLDERS.includes(name) && length <= LARGEST_INDEX;
    parts.push(isIndex ? blank(await bytesOf(box)) : box);
    position += length;
  }
  return new Blob([...parts, film.slice(position)], { type: film.type });
}

/** Blanks what tells the place, in `box` itself. */
function blank(box: Bytes): Bytes {
  let position = readBox(box, 0, box.length)?.start ?? box.length;
  while (position < box.length) {
    const inner = readBox(box, position, box.length - position);
    if (!inner) break;
    const { name, start, length } = inner;
    if (HOLDERS.includes(name)) blank(box.subarray(position, position + length));
    if (TELLTALES.includes(name)) {
      box.set(new TextEncoder().encode('free'), position + 4);
      box.fill(0, position + start, position + length);
    }
    position += length;
  }
  return box;
}

type Bytes = Uint8Array<ArrayBuffer>;

/** `start` is where its content begins. Nothing when there is no whole box. */
function readBox(bytes: Bytes, position: number, room: number) {
  if (bytes.length < position + HEADER) return undefined;
  const view = new DataView(bytes.buffer, bytes.byteOffset + position);
  const name = String.fromCharCode(...bytes.subarray(position + 4, position + HEADER));
  const size = view.getUint32(0);
  const isLong = size === 1 && bytes.length >= position + 2 * HEADER;
  const start = isLong ? 2 * HEADER : HEADER;
  const length = isLong ? Number(view.getBigUint64(HEADER)) : size || room;
  return length < start || length > room ? undefined : { name, start, length };
}

async function bytesOf(part: Blob): Promise<Bytes> {
  return new Uint8Array(await part.arrayBuffer());
}
