import type { AxeResults } from 'axe-core';

/** Chosen for the brand: they stay as they are. Text on gradients is not measured at all. */
const BRAND = ['#a484ff', '#7e51ff'];
/** As people know them from the iPhone: blue and red, light and dark, and the grey of second lines on white and on a page. */
const IOS = ['#007aff', '#0a84ff', '#ff3b30', '#ff453a', '#8a8a8e', '#85858b', '#85858a'];
/** White stands on it. */
const IOS_BLUE = ['#007aff', '#0a84ff'];

/** What keeps people from using a page, in words. */
export function accessibilityFaults({ violations }: AxeResults): string[] {
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ any }) => !isChosen(any[0]?.data))
      .map(({ target, failureSummary }) => `${id}: ${target} ${failureSummary}`),
  );
}

function isChosen(colors?: { fgColor?: string; bgColor?: string }): boolean {
  const { fgColor = '', bgColor = '' } = colors ?? {};
  return (
    [...BRAND, ...IOS].includes(fgColor) || (fgColor === '#ffffff' && IOS_BLUE.includes(bgColor))
  );
}
