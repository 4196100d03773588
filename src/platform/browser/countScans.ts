/** Marks of a JPEG: each stands behind a byte of ones. */
const SCAN = 0xda;
const END = 0xd9;

/**
 * Returns in how many steps a JPEG appears, and 0 for all other files. Photos have ten or so, and each takes the browser as
 * long as a whole picture.
 */
export async function countScans(picture: Blob): Promise<number> {
  const beginning = new Uint8Array(await picture.slice(0, 2).arrayBuffer());
  if (beginning[0] !== 0xff || beginning[1] !== 0xd8) return 0;
  const bytes = new Uint8Array(await picture.arrayBuffer());
  const byteAt = (position: number) => bytes[position] ?? 0;
  let scans = 0;
  let start = bytes.indexOf(0xff, 2);
  while (start >= 0 && byteAt(start + 1) !== END) {
    const mark = byteAt(start + 1);
    if (mark === SCAN) scans++;
    const length = byteAt(start + 2) * 256 + byteAt(start + 3);
    start = bytes.indexOf(0xff, start + (isPartOfPicture(mark) ? 1 : 2 + length));
  }
  return scans;
}

/** Whether the mark stands among the pixels. All others begin with their length. */
function isPartOfPicture(mark: number): boolean {
  const isRestart = mark >= 0xd0 && mark <= 0xd7;
  return mark < 2 || mark === 0xff || isRestart;
}
