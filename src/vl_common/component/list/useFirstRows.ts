import { useEffect, useState } from 'react';
import type { SectionListViewItem } from './KnSectionListView.tsx';

/** More rows than a phone shows at once. */
const FIRST_ROWS = 15;
const IN_ONE_FRAME = 10;

/**
 * Returns what to draw of a long list. Its first screen is there at once, and a few rows follow with each frame, so that
 * no frame is a long one: neither then nor later, while people scroll.
 */
export function useFirstRows(
  sections: readonly SectionListViewItem[],
  wantsAll = false,
): readonly SectionListViewItem[] {
  const [room, setRoom] = useState(wantsAll ? Number.POSITIVE_INFINITY : FIRST_ROWS);
  const isWhole = sections.reduce((rows, section) => rows + rowsOf(section), 0) <= room;
  useEffect(() => {
    if (isWhole) return;
    const frame = requestAnimationFrame(() => setRoom(room + IN_ONE_FRAME));
    return () => cancelAnimationFrame(frame);
  }, [isWhole, room]);
  return isWhole ? sections : firstRows(sections, room);
}

function firstRows(sections: readonly SectionListViewItem[], room: number): SectionListViewItem[] {
  const first: SectionListViewItem[] = [];
  let left = room;
  for (const section of sections) {
    if (left <= 0) break;
    const isCut = 'items' in section && section.items.length > left;
    first.push(isCut ? { ...section, items: section.items.slice(0, left) } : section);
    left -= rowsOf(section);
  }
  return first;
}

function rowsOf(section: SectionListViewItem): number {
  return 'items' in section ? section.items.length : 1;
}
