import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnSelector } from '../input/KnSelector.tsx';
import { KnListView } from './KnListView.tsx';
import { KnSectionListView } from './KnSectionListView.tsx';
import type { ListViewItem } from './ListViewItem.ts';

test('rows follow their notifiers and change them', async () => {
  const name$ = new ValueNotifier('Ada');
  const mute$ = new ValueNotifier(false);
  const sound$ = new ValueNotifier(false);
  const onSound = vi.fn();
  const theme$ = new ValueNotifier('light');
  const onSepia = vi.fn();
  const onTap = vi.fn();
  await showWidget(
    <KnListView
      items={[
        { kind: 'label', title: 'Name', value$: name$, onTap },
        { kind: 'switcher', title: 'Mute', value$: mute$ },
        { kind: 'switcher', title: 'Sound', value$: sound$, onChanged: onSound },
        { kind: 'selected', title: 'Light', value: 'light', selected$: theme$ },
        { kind: 'selected', title: 'Dark', value: 'dark', selected$: theme$ },
        { kind: 'selected', title: 'Sepia', value: 'sepia', selected$: theme$, onTap: onSepia },
      ]}
    />,
  );
  name$.value = 'Noor';
  await page.getByRole('button', { name: 'Name Noor' }).click();
  expect(onTap).toHaveBeenCalledOnce();

  const mute = page.getByRole('switch', { name: 'Mute' });
  await mute.click();
  expect(mute$.value).toBe(true);
  await expect.element(mute).toBeChecked();

  const sound = page.getByRole('switch', { name: 'Sound' });
  await sound.click();
  expect(onSound).toHaveBeenCalledExactlyOnceWith(true);
  await expect.element(sound).not.toBeChecked(); // until its owner agrees

  await page.getByRole('radio', { name: 'Dark' }).click();
  expect(theme$.value).toBe('dark');
  await expect.element(page.getByRole('radio', { name: 'Dark' })).toBeChecked();
  await expect.element(page.getByRole('radio', { name: 'Light' })).not.toBeChecked();

  const sepia = page.getByRole('radio', { name: 'Sepia' });
  await sepia.click();
  await expect.element(sepia).not.toBeChecked(); // until its owner agrees
  theme$.value = 'sepia';
  await expect.element(sepia).toBeChecked();
  await sepia.click();
  expect(onSepia).toHaveBeenCalledOnce();
});

test('a row that is edited can be deleted and does nothing else', async () => {
  const onTap = vi.fn();
  const onDelete = vi.fn();
  const relay: ListViewItem = { kind: 'label', title: 'wss://a', onTap };
  const { draw } = await showWidget(<KnSectionListView items={[{ items: [relay], onDelete }]} />);
  await page.getByRole('button', { name: 'wss://a' }).click();
  expect(onTap).toHaveBeenCalledOnce();

  draw(<KnSectionListView items={[{ items: [relay], isEditing: true, onDelete }]} />);
  expect(page.getByRole('button', { name: 'wss://a' }).query()).toBeNull();
  await page.getByRole('button', { name: 'Remove' }).click();
  expect(onDelete).toHaveBeenCalledExactlyOnceWith(relay);
});

test('a selector shares its value, and arrow keys move it', async () => {
  const mode$ = new ValueNotifier<string | undefined>(undefined);
  const items = ['code', 'scan'].map((value) => ({ value, label: value }));
  await showWidget(<KnSelector items={items} value$={mode$} />);
  await page.getByRole('radio', { name: 'code' }).click();
  expect(mode$.value).toBe('code');
  await userEvent.keyboard('{ArrowRight}');
  expect(mode$.value).toBe('scan');
  mode$.value = 'code';
  await expect.element(page.getByRole('radio', { name: 'code' })).toBeChecked();
});

test('a long list begins with its first screen, and all its rows follow', async () => {
  const onTap = vi.fn();
  const rows = (name: string) =>
    Array.from({ length: 40 }, (_, i) => ({
      kind: 'label' as const,
      title: `${name} ${i}`,
      onTap,
    }));
  const sections = [
    { header: 'A', items: rows('Ann') },
    { header: 'B', items: rows('Ben') },
  ];
  await showWidget(<KnSectionListView items={sections} />);
  expect(document.querySelectorAll('li').length).toBeLessThan(40);
  await expect.poll(() => document.querySelectorAll('li').length).toBe(80);
  expect([...document.querySelectorAll('h2')].map((title) => title.textContent)).toEqual([
    'A',
    'B',
  ]);
});
