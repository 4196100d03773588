import { expect, test } from 'vitest';
import { parseCustomMessage } from './customMessage.ts';
import { pictureIn, proportionOf } from './pictureMessage.ts';

const link = 'https://files.example/1';

test.each([
  [{ url: link, width: 800, height: 600 }, 4 / 3],
  [{ url: `${link}?width=800&height=600` }, 4 / 3],
  [{ url: `${link}?w=800&h=600` }, 4 / 3],
  [{ url: `${link}?w=1&h=1`, width: 800, height: 600 }, 4 / 3],
  [{ url: `${link}?width=wide&height=600` }, undefined],
  [{ url: `${link}?width=800&height=0` }, undefined],
  [{ url: `${link}?width=-8&height=6` }, undefined],
  [{ url: 'no link', width: 800 }, undefined],
])('%o', (content, proportion) => {
  const metadata = parseCustomMessage(JSON.stringify({ type: '7', content }));
  const picture = metadata && pictureIn({ type: 'custom', metadata });
  expect(picture && proportionOf(picture)).toBe(proportion);
});
