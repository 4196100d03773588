import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react';
import { whenThereIsTime } from '../utils/whenThereIsTime.ts';
import styles from './BannerCarousel.module.css';
import { KnText } from './KnText.tsx';

export interface BannerItem {
  image: ReactNode;
  title: string;
  text: string;
}

interface BannerCarouselProps {
  items: readonly BannerItem[];
  /** How long each banner stays, in milliseconds. */
  period: number;
  /** With large letters they need more. */
  height: string;
  /** The space left and right of each banner. */
  padding: string;
}

/** Pictures with a few words, which move on by themselves and can be swiped. The last one leads back to the first. */
export function BannerCarousel({ items, period, height, padding }: BannerCarouselProps) {
  const pager = useRef<HTMLDivElement>(null);
  const [current, setCurrent] = useState(0);
  const [hasAllImages, setHasAllImages] = useState(false);

  useEffect(() => whenThereIsTime(() => setHasAllImages(true)), []);

  useEffect(() => {
    if (!items.length || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const timer = setInterval(() => {
      if (pager.current) showNext(pager.current);
    }, period);
    return () => clearInterval(timer);
  }, [items.length, period]);

  function onScroll() {
    const page = shownPage(pager.current);
    pager.current?.style.setProperty('--shown', String(page));
    setCurrent(Math.round(page));
  }

  if (!items.length) return null;
  return (
    <div className={styles.carousel} style={{ minHeight: height }}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys turn the pages */}
      <div ref={pager} tabIndex={0} className={styles.pager} onScroll={onScroll}>
        <ul className={styles.pages} style={{ width: `${items.length * 100}%` }}>
          {items.map(({ image, title, text }, index) => (
            <li
              key={title}
              className={styles.page}
              style={{ '--index': index, paddingInline: padding } as CSSProperties}
            >
              <div className={styles.image}>{(index === 0 || hasAllImages) && image}</div>
              <div className={styles.words}>
                <KnText.titleLarge isBold textAlign="center" headingLevel={1}>
                  {title}
                </KnText.titleLarge>
                <KnText.bodyLarge textAlign="center">{text}</KnText.bodyLarge>
              </div>
            </li>
          ))}
        </ul>
      </div>
      <div className={styles.dots}>
        {items.map(({ title }, index) => (
          <span key={title} className={index === current ? styles.dotHere : styles.dot} />
        ))}
      </div>
    </div>
  );
}

function showNext(pager: HTMLElement): void {
  const pages = pager.querySelectorAll('li');
  const next = pages[Math.round(shownPage(pager)) + 1] ?? pages[0];
  if (!next) return;
  const distance = next.getBoundingClientRect().left - pager.getBoundingClientRect().left;
  // not scrollBy, which would stop at each page on its way back
  pager.scrollTo({ left: pager.scrollLeft + distance, behavior: 'smooth' });
}

/**
 * Returns the number of the page on the screen, with a fraction between two pages. Where people read from right to left,
 * `scrollLeft` is negative.
 */
function shownPage(pager: HTMLElement | null): number {
  return pager ? Math.abs(pager.scrollLeft) / pager.clientWidth : 0;
}
