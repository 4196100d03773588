/** Red, green and blue, up to 255. */
type Color = readonly [number, number, number];

interface Scene {
  /** Another one has other mountains and clouds. */
  seed: number;
  /** `x` and `up` are shares of the sky. */
  sun: { x: number; up: number; color: Color };
  sky: { high: Color; low: Color; clouds: Color };
  lake: Color;
}

export const EVENING: Scene = {
  seed: 23,
  sun: { x: 0.3, up: 0.12, color: [255, 210, 150] },
  sky: { high: [110, 120, 180], low: [250, 205, 180], clouds: [235, 180, 180] },
  lake: [40, 50, 80],
};

const NOON = {
  sky: { high: [62, 124, 200], low: [196, 220, 238], clouds: [250, 250, 252] },
  lake: [22, 84, 104],
} as const;
const WHITE: Color = [255, 250, 235];

export const BAY: Scene = { ...NOON, seed: 11, sun: { x: 0.2, up: 0.7, color: WHITE } };
export const PEAKS: Scene = { ...NOON, seed: 8, sun: { x: 0.8, up: 0.7, color: WHITE } };

const GRASS: Color = [78, 82, 44];
const ROCK: Color = [104, 94, 84];
const SNOW: Color = [238, 240, 248];

const WIDTH = 1200;
const HEIGHT = 900;
const HORIZON = 500;
/** Something one unit wide fills the picture at this distance. */
const FOCUS = 0.8;
/** Above the lake. */
const EYE = 0.42;
const NEAREST = 1.2;
const FARTHEST = 45;

/** A photo of mountains behind a lake that nobody has to take, as a BMP file. */
export function paintLandscape({ seed, sun, sky, lake }: Scene): Buffer {
  const noise = newNoise(seed);
  const picture = Buffer.alloc(WIDTH * HEIGHT * 4);

  /** Returns the height of the ground, which is negative below the lake. The shores go apart towards the viewer. */
  function heightAt(x: number, z: number): number {
    // Zero on the lake, one far from it, with a slope six units wide in between. At z = 2 land can
    // begin 2.2 units from the middle line, at z = 6.4 on the line itself, which closes the lake.
    // The sine lets that line wind.
    const shore = limit((Math.abs(x + 0.6 * Math.sin(z * 0.6)) + z * 0.5 - 3.2) / 6);
    // Folding at the middle makes ridges: a value of 0.5 becomes 1, while 0.2 and 0.8 both become
    // 0.4.
    const mountains = noise(x * 0.22, z * 0.22, 9, (value) => 1 - Math.abs(2 * value - 1));
    // Three layers of noise stay below 0.86, so where `shore` is 0 the ground is below 0.25 * 0.86
    // - 0.22, which is negative, and no island appears.
    return 5.2 * shore * mountains ** 2 + 0.25 * noise(x, z, 3) - 0.22;
  }

  function groundAt(x: number, z: number, height: number): Color {
    // Slopes are measured over a wider stretch the farther away they are, 0.012 at z = 1 and about
    // 0.17 at 45, so that details too small for a pixel count less.
    const step = 0.012 * z ** 0.7;
    const slopeX = (heightAt(x + step, z) - height) / step;
    const slopeZ = (heightAt(x, z + step) - height) / step;
    const steepness = Math.hypot(slopeX, slopeZ, 1);
    // Ground that rises to the right faces left, so the sign turns with the side of the picture
    // that the sun is on.
    const towardsSun = sun.x > 0.5 ? -slopeX : slopeX;
    const light = Math.max(0, (0.8 * towardsSun - 0.1 * slopeZ + 0.55) / steepness);
    const detail = noise(x * 9, z * 9, 3);
    const bare = mix(GRASS, ROCK, (height - 0.7 + detail * 0.5) * 1.4);
    const ground = mix(bare, SNOW, (height - 1.75 + detail * 0.6 - steepness * 0.12) * 5);
    const shine = mix(sky.high, sun.color, light * 1.5);
    const lit = (i: 0 | 1 | 2) => (ground[i] * shine[i] * (0.45 + light * 1.25)) / 255;
    const haze = 1 - Math.exp(-z * 0.035);
    return mix([lit(0), lit(1), lit(2)], sky.low, haze);
  }

  function skyAt(column: number, row: number): Color {
    const x = column / WIDTH;
    const up = 1 - row / HORIZON;
    const glow = Math.exp(-9 * ((1.6 * (x - sun.x)) ** 2 + (up - sun.up) ** 2));
    const clear = mix(mix(sky.low, sky.high, up ** 0.7), sun.color, glow * 0.85);
    // Clouds are looked up on a flat layer overhead, so they shrink towards the horizon. The 0.12
    // keeps the distance finite there, about 8.3.
    const distance = 1 / (up + 0.12);
    const clouds = noise((x - 0.5) * distance * 2.2 + 9, distance * 3, 6) - 0.45;
    return mix(clear, mix(sky.clouds, sun.color, glow), clouds * 4 * limit(up * 4));
  }

  /** Returns the colour of the water: the picture above it, mirrored and moved by waves. */
  function waterAt(column: number, row: number): Color {
    const depth = row - HORIZON;
    // The inverse of `rowOf` for height 0: row 836 gives 403.2 / 336 = 1.2. The waves thereby get
    // finer towards the horizon.
    const z = (EYE * WIDTH * FOCUS) / depth;
    const wave = noise((column / WIDTH - 0.5) * z * 9, z * 26, 4) - 0.45;
    const mirrored = HORIZON - depth - wave * (22 + depth * 0.35);
    const x = Math.round(Math.min(WIDTH - 1, Math.max(0, column + wave * 18)));
    const y = Math.round(Math.min(HORIZON - 1, Math.max(0, mirrored)));
    const [blue = 0, green = 0, red = 0] = picture.subarray((y * WIDTH + x) * 4);
    return mix([red, green, blue], lake, 0.22 + 0.45 * (depth / (HEIGHT - HORIZON)) ** 1.5);
  }

  function paint(column: number, row: number, [red, green, blue]: Color): void {
    // Storing in a buffer keeps the lowest eight bits, so 260 would turn up as 4. Brightly lit
    // snow does pass 255.
    const byte = (value: number) => Math.min(255, Math.max(0, value));
    picture.set([byte(blue), byte(green), byte(red)], (row * WIDTH + column) * 4);
  }

  /** Paints a column, from the shore to the farthest mountain. Returns the row of the shore. */
  function paintColumn(column: number): number {
    let shore: number | undefined;
    let top = HORIZON;
    // Goes from near to far, in about 900 steps that grow with the distance. So `top` hides
    // whatever lies behind a nearer ridge.
    for (let z = NEAREST; z < FARTHEST; z *= 1.004) {
      const x = ((column / WIDTH - 0.5) * z) / FOCUS;
      const height = heightAt(x, z);
      // Skips the lake up to the first land. Hollows behind that are painted as ground even below
      // the lake's height.
      if (shore === undefined && height < 0) continue;
      const rowOf = (height: number) =>
        Math.max(0, Math.round(HORIZON - ((height - EYE) / z) * WIDTH * FOCUS));
      if (shore === undefined) top = shore = Math.min(HEIGHT, rowOf(0));
      const row = rowOf(height);
      if (row >= top) continue;
      const color = groundAt(x, z, height);
      while (top > row) paint(column, --top, color);
    }
    while (top > 0) paint(column, --top, skyAt(column, top));
    return shore ?? HORIZON;
  }

  // All columns come before any water, because `waterAt` reads the finished rows above the
  // horizon, and waves make it look up to nine columns to the side.
  const shores = Array.from({ length: WIDTH }, (_, column) => paintColumn(column));
  for (const [column, shore] of shores.entries())
    for (let row = shore; row < HEIGHT; row++) paint(column, row, waterAt(column, row));
  return Buffer.concat([bmpHeader(), picture]);
}

function bmpHeader(): Buffer {
  // 14 bytes about the file and 40 about the picture. What isn't set stays 0, which for the
  // compression means none. At four bytes a pixel the rows need no padding.
  const header = Buffer.alloc(54);
  header.write('BM');
  header.writeUInt32LE(header.length + WIDTH * HEIGHT * 4, 2);
  header.writeUInt32LE(header.length, 10);
  header.writeUInt32LE(40, 14);
  header.writeInt32LE(WIDTH, 18);
  header.writeInt32LE(-HEIGHT, 22); // the first row is the upper one
  header.writeUInt16LE(1, 26);
  header.writeUInt16LE(32, 28); // bits a pixel
  return header;
}

/** Smooth hills between 0 and 1. Each further layer adds some that are smaller and lower. */
function newNoise(seed: number) {
  // A number from 0 up to, but not including, 1. It depends on nothing but the corner and the
  // seed, so a scene looks the same each time it is painted.
  const cornerAt = (x: number, y: number) => {
    const mixed = Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ Math.imul(seed, 974634777);
    const spread = Math.imul(mixed ^ (mixed >>> 13), 1274126177);
    return ((spread ^ (spread >>> 16)) >>> 0) / 2 ** 32;
  };
  // Arrives level at both ends, so that neighbouring squares meet without a crease. A share of
  // 0.25 counts as 0.0625 * 2.5, about 0.16.
  const between = (from: number, to: number, share: number) =>
    from + (to - from) * share * share * (3 - 2 * share);
  const hillAt = (x: number, y: number) => {
    const [left, top] = [Math.floor(x), Math.floor(y)];
    const above = between(cornerAt(left, top), cornerAt(left + 1, top), x - left);
    const below = between(cornerAt(left, top + 1), cornerAt(left + 1, top + 1), x - left);
    return between(above, below, y - top);
  };
  return (x: number, y: number, layers: number, shape = (value: number) => value): number => {
    let sum = 0;
    let share = 0.5;
    for (let layer = 0; layer < layers; layer++) {
      sum += share * shape(hillAt(x, y));
      // Doubles the scale, since 1.6 and 1.2 make a length of 2, and turns the grid by about 37
      // degrees so that the squares of the layers don't line up.
      [x, y] = [1.6 * x + 1.2 * y + 7, 1.6 * y - 1.2 * x + 3];
      share /= 2.1;
    }
    return sum;
  };
}

/**
 * Callers rely on the share being limited: for the clouds a negative one means clear sky.
 */
function mix(from: Color, to: Color, share: number): Color {
  const part = (i: 0 | 1 | 2) => from[i] + (to[i] - from[i]) * limit(share);
  return [part(0), part(1), part(2)];
}

const limit = (share: number) => Math.min(1, Math.max(0, share));
