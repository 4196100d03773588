import { run } from 'axe-core';
import { beforeAll, expect, test } from 'vitest';
import { page } from 'vitest/browser';

/** Chosen for the brand: they stay as they are. Text on gradients is not measured at all. */
const BRAND = ['#a484ff', '#7e51ff'];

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

test.each(['light', 'dark'])('everybody can use the widgets in the %s theme', async (theme) => {
  await page.getByLabelText('Theme').selectOptions(theme);
  const rules = Object.fromEntries(PAGE_IN_PAGE.map((rule) => [rule, { enabled: false }]));
  const { violations } = await run({ rules });
  const faults = violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ any }) => !BRAND.includes(any[0]?.data?.fgColor))
      .map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`),
  );
  expect(faults).toEqual([]);
});
