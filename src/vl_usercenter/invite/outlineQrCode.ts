import qrcode from 'qrcode-generator';

const FINDER = 7;

/** The dark parts of a code as one path, a module being one unit wide. Squares that touch are one shape. */
export function outlineQrCode(data: string, errorCorrection: 'L' | 'M') {
  const code = qrcode(0, errorCorrection);
  code.addData(data);
  code.make();
  const size = code.getModuleCount();
  const last = size - FINDER;
  const isInFinder = (x: number, y: number) =>
    (x < FINDER && (y < FINDER || y >= last)) || (x >= last && y < FINDER);
  const isDark = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < size && y < size && !isInFinder(x, y) && code.isDark(y, x);

  const parts = [finderAt(0, 0), finderAt(last, 0), finderAt(0, last)];
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      if (!isDark(x, y)) continue;
      const [top, right, bottom, left] = [
        isDark(x, y - 1),
        isDark(x + 1, y),
        isDark(x, y + 1),
        isDark(x - 1, y),
      ];
      parts.push(
        `M${x + 0.5} ${y}`,
        top || right ? 'h.5v.5' : 'a.5.5 0 0 1 .5.5',
        right || bottom ? 'v.5h-.5' : 'a.5.5 0 0 1-.5.5',
        bottom || left ? 'h-.5v-.5' : 'a.5.5 0 0 1-.5-.5',
        left || top ? 'v-.5z' : 'a.5.5 0 0 1 .5-.5z',
      );
    }
  }
  return { size, path: parts.join('') };
}

/** One of the three large squares by which cameras find the code: a ring around a dot. */
function finderAt(x: number, y: number): string {
  const square = (inset: number, radius: number) => {
    const side = FINDER - 2 * (inset + radius);
    const turn = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx} ${dy}`;
    return [
      `M${x + inset + radius} ${y + inset}h${side}${turn(radius, radius)}`,
      `v${side}${turn(-radius, radius)}h${-side}${turn(-radius, -radius)}`,
      `v${-side}${turn(radius, -radius)}z`,
    ].join('');
  };
  return square(0, 2.2) + square(1, 1.4) + square(2, 1);
}
