import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { BannerCarousel } from './BannerCarousel.tsx';

const layout = { period: 500, height: '300px', padding: '16px' };

test.each(['ltr', 'rtl'])('banners move on by themselves, round and round (%s)', async (dir) => {
  const items = ['One', 'Two', 'Three'].map((title) => ({ image: null, title, text: '' }));
  await showWidget(
    <div dir={dir}>
      <BannerCarousel items={items} {...layout} />
    </div>,
  );
  for (const title of ['One', 'Two', 'Three', 'One']) {
    await expect.element(page.getByText(title)).toBeInViewport({ ratio: 1 });
  }
});

test('a banner has room for all its words, also for large ones', async () => {
  const items = [{ image: null, title: 'One', text: 'word '.repeat(1000) }];
  await showWidget(<BannerCarousel items={items} {...layout} />);
  const words = page.getByText('word word').element();
  const pager = words.closest('ul')?.parentElement;
  expect(words.scrollHeight).toBeGreaterThan(300);
  expect(pager?.scrollHeight).toBe(pager?.clientHeight);
});

test('without banners there is nothing, and nothing ticks', async () => {
  const setInterval = vi.spyOn(window, 'setInterval');
  await showWidget(<BannerCarousel items={[]} {...layout} />);
  expect(setInterval.mock.calls.filter(([, period]) => period === layout.period)).toEqual([]);
});
