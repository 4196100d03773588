import { run } from 'axe-core';
import { beforeAll, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { accessibilityFaults } from '../tests/support/accessibilityFaults.ts';

/** Some samples are whole pages, which this one holds. */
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
  // All widgets at once: nobody can tell the contrast of what is off the screen.
  await page.viewport(414, document.querySelector('main')?.scrollHeight ?? 0);
  const rules = Object.fromEntries(PAGE_IN_PAGE.map((rule) => [rule, { enabled: false }]));
  expect(accessibilityFaults(await run({ rules }))).toEqual([]);
});
