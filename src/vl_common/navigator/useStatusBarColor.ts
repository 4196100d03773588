import { useEffect } from 'react';
import { useIsCurrentPage } from './NavigatorView.tsx';

/** Gives the device's status bar the colour of the page, while that page is on top. */
export function useStatusBarColor(color: string): void {
  const isCurrent = useIsCurrentPage();
  useEffect(() => {
    if (!isCurrent) return;
    const metas = [...document.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]')];
    const usual = metas.map(({ content }) => content);
    for (const meta of metas) meta.content = color;
    return () => {
      for (const [i, meta] of metas.entries()) meta.content = usual[i] ?? '';
    };
  }, [isCurrent, color]);
}
