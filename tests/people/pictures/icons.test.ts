import { readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from '../people.ts';

const DRAWING = readFileSync('public/app-icon.svg', 'utf8');
/** For phones that cut the corners themselves. */
const WHOLE = 'rect { rx: 0 }';
/** For phones that leave only a circle, or a form of their own. */
const WITH_MARGIN = `${WHOLE} path { transform: scale(.8); transform-origin: 48px 48px }`;

/** Draws them anew: `PICTURES=1 npx vitest run --project people pictures`. */
test('each phone finds an icon that it can show, and all come from one drawing', async ({
  person,
}) => {
  const page = await person();
  for (const [name, size, style] of [
    ['apple-touch-icon', 180, WHOLE],
    ['app-icon-192', 192, ''],
    ['app-icon-512', 512, ''],
    ['app-icon-maskable-512', 512, WITH_MARGIN],
  ] as const) {
    const drawing = DRAWING.replace('<defs>', `<style>${style}</style><defs>`);
    await page.setViewportSize({ width: size, height: size });
    await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${drawing}`);
    const path = `public/${name}.png`;
    const drawn = await page.screenshot({ omitBackground: !style, scale: 'css' });
    if (process.env.PICTURES) writeFileSync(path, drawn);
    const difference = await page.evaluate(findDifference, [
      drawn.toString('base64'),
      readFileSync(path, 'base64'),
    ]);
    expect(difference, `${path} shows the drawing`).toBeLessThan(16);
  }
});

/** Runs in the page. Returns by how much the most different colour differs, of 255. */
async function findDifference(pictures: string[]): Promise<number> {
  const [one = [], other = []] = await Promise.all(
    pictures.map(async (base64) => {
      const image = new Image();
      image.src = `data:image/png;base64,${base64}`;
      await image.decode();
      const { width, height } = image;
      const context = new OffscreenCanvas(width, height).getContext('2d');
      if (!context) throw new Error('There is nothing to draw on');
      context.fillStyle = '#fff';
      context.fillRect(0, 0, width, height);
      context.drawImage(image, 0, 0);
      return Array.from(context.getImageData(0, 0, width, height).data);
    }),
  );
  if (one.length !== other.length) return 255;
  return one.reduce((most, value, i) => Math.max(most, Math.abs(value - (other[i] ?? 0))), 0);
}
