import { DrawSafely } from '../DrawSafely.tsx';
import { KnListTile } from './KnListTile.tsx';
import styles from './KnListView.module.css';
import type { ListViewItem } from './ListViewItem.ts';

interface KnListViewProps {
  items: readonly ListViewItem[];
  isEditing?: boolean;
  /** Makes the rows deletable. */
  onDelete?: (item: ListViewItem) => void;
  padding?: string;
  /** As high as its rows, for a place that scrolls by itself. */
  shrinkWrap?: boolean;
}

export function KnListView({ items, isEditing, onDelete, padding, shrinkWrap }: KnListViewProps) {
  return (
    <ul className={`${styles.list} ${shrinkWrap ? '' : styles.scrolling}`} style={{ padding }}>
      {items.map((item, index) => (
        <li key={index}>
          <DrawSafely>
            <KnListTile item={item} isEditing={isEditing} onDelete={onDelete} />
          </DrawSafely>
        </li>
      ))}
    </ul>
  );
}
