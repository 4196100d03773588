import { Fragment, memo, type ReactNode, useLayoutEffect, useRef } from 'react';
import { ColorToken } from '../../../vl_theme/ColorToken.ts';
import { KnButton } from '../button/KnButton.tsx';
import { KnDescription } from '../KnDescription.tsx';
import { KnText } from '../KnText.tsx';
import { KnListView } from './KnListView.tsx';
import styles from './KnSectionListView.module.css';
import type { ListViewItem } from './ListViewItem.ts';
import { useFewAtATime } from './useFewAtATime.ts';

/**
 * With fewer a long list takes longer, and misses more frames: each time the rows that are there are compared anew. With
 * more it opens later.
 */
const IN_ONE_FRAME = 20;

/** Rows that belong together, or one button that deletes or ends something. */
export type SectionListViewItem = RowSection | ButtonSection;

interface RowSection {
  items: readonly ListViewItem[];
  header?: string;
  /** In place of the header's text. */
  headerWidget?: ReactNode;
  footer?: string;
  isEditing?: boolean;
  onDelete?: (item: ListViewItem) => void;
}

interface ButtonSection {
  buttonText: string;
  onTap?: () => void;
}

interface KnSectionListViewProps {
  items: readonly SectionListViewItem[];
  headerWidget?: ReactNode;
  footerWidget?: ReactNode;
  padding?: string;
  /** As high as its sections, for a place that scrolls by itself. */
  shrinkWrap?: boolean;
  /** For a long list of choices: the chosen one is in the middle of the screen. */
  opensAtChosen?: boolean;
}

export function KnSectionListView(props: KnSectionListViewProps) {
  const { items, headerWidget, footerWidget, padding, shrinkWrap, opensAtChosen } = props;
  const list = useRef<HTMLDivElement>(null);
  const places = [...items.flatMap(rowsOf).keys()];
  const drawn = useFewAtATime(places, opensAtChosen ? places.length : IN_ONE_FRAME);
  useLayoutEffect(() => {
    if (opensAtChosen && list.current) scrollToChosen(list.current);
  }, [opensAtChosen]);
  return (
    <div ref={list} className={shrinkWrap ? undefined : styles.scrolling} style={{ padding }}>
      {headerWidget}
      {firstRows(items, drawn.size).map((section, index) => (
        <Fragment key={index}>
          {index > 0 && <hr className={styles.separator} />}
          {'buttonText' in section ? <Button {...section} /> : <Rows {...section} />}
        </Fragment>
      ))}
      {footerWidget}
    </div>
  );
}

function firstRows(sections: readonly SectionListViewItem[], count: number): SectionListViewItem[] {
  const first: SectionListViewItem[] = [];
  let left = count;
  for (const section of sections) {
    if (left <= 0) break;
    const isCut = 'items' in section && section.items.length > left;
    first.push(isCut ? { ...section, items: section.items.slice(0, left) } : section);
    left -= rowsOf(section).length;
  }
  return first;
}

function rowsOf(section: SectionListViewItem): readonly unknown[] {
  return 'items' in section ? section.items : [section];
}

/** The page may still be sliding in, so `scrollIntoView` would move the pages, too. */
function scrollToChosen(list: HTMLElement): void {
  const chosen = list.querySelector('[role="radio"][aria-checked="true"]')?.getBoundingClientRect();
  const place = list.getBoundingClientRect();
  if (chosen) list.scrollTop += chosen.top - place.top - (place.height - chosen.height) / 2;
}

const Rows = memo(function Rows(section: RowSection) {
  const { items, header, headerWidget, footer, isEditing, onDelete } = section;
  const title = header && (
    <h2 className={styles.header}>
      <KnText.titleSmall>{header}</KnText.titleSmall>
    </h2>
  );
  return (
    <section className={styles.section}>
      {headerWidget ?? title}
      <KnListView items={items} shrinkWrap isEditing={isEditing} onDelete={onDelete} />
      {footer && <KnDescription.forSectionFooter text={footer} />}
    </section>
  );
});

function Button({ buttonText, onTap }: ButtonSection) {
  return (
    <div className={styles.button}>
      <KnButton.text onTap={onTap} color={ColorToken.error} expanded>
        {buttonText}
      </KnButton.text>
    </div>
  );
}
