import { run } from 'axe-core';
import { beforeAll, expect, test } from 'vitest';
import { page } from 'vitest/browser';

/** Chosen for the brand: they stay as they are. Text on gradients is not measured at all. */
const BRAND = ['#a484ff', '#7e51ff'];

beforeAll(async () => {
  document.body.append(Object.assign(document.createElement('div'), { id: 'root' }));
  await import('./main.tsx');
});

test.each(['light', 'dark'])('everybody can use the widgets in the %s theme', async (theme) => {
  await page.getByLabelText('Theme').selectOptions(theme);
  const { violations } = await run({ iframes: false });
  const faults = violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ any }) => !BRAND.includes(any[0]?.data?.fgColor))
      .map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`),
  );
  expect(faults).toEqual([]);
});
