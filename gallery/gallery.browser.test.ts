import { run } from 'axe-core';
import { beforeAll, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { accessibilityFaults } from '../tests/support/accessibilityFaults.ts';

/** Rules that samples break if they are whole pages, since the gallery is a page, too. */
const PAGE_IN_PAGE = [
  'landmark-main-is-top-level',
  'landmark-no-duplicate-main',
  'landmark-unique',
];

beforeAll(async () => {
  document.body.append(Object.assign(document.createElement('div'), { id: 'root' }));
  await import('./main.tsx');
});

test.each([
  ['material', 'light'],
  ['material', 'dark'],
  ['ios', 'light'],
  ['ios', 'dark'],
])('everybody can use the widgets in the %s look, in the %s theme', async (look, theme) => {
  await page.getByLabelText('Look').selectOptions(look);
  await page.getByLabelText('Theme').selectOptions(theme);
  // As high as all widgets together: the contrast of what is off the screen cannot be measured.
  await page.viewport(414, document.querySelector('main')?.scrollHeight ?? 0);
  const rules = Object.fromEntries(PAGE_IN_PAGE.map((rule) => [rule, { enabled: false }]));
  expect(accessibilityFaults(await run({ rules }))).toEqual([]);
});
