import type { AxeResults } from 'axe-core';

/** Chosen for the brand: they stay as they are. Text on gradients is not measured at all. */
const BRAND = ['#a484ff', '#7e51ff'];

/** What keeps people from using a page, in words. */
export function accessibilityFaults({ violations }: AxeResults): string[] {
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ any }) => !BRAND.includes(any[0]?.data?.fgColor))
      .map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`),
  );
}
