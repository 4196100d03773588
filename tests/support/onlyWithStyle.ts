import { onTestFinished, vi } from 'vitest';

/** For the rest of the test, as in a browser that knows nothing but this value of a style. */
export function onlyWithStyle(declaration: string): void {
  const supports = vi.spyOn(CSS, 'supports').mockReturnValue(false);
  const style = document.createElement('style');
  style.textContent = `* { ${declaration} !important; }`;
  document.head.append(style);
  onTestFinished(() => {
    supports.mockRestore();
    style.remove();
  });
}
