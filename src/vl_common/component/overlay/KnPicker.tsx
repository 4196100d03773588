import { useText } from '../../utils/useText.ts';
import { BottomSheet } from './BottomSheet.tsx';
import styles from './KnPicker.module.css';
import type { Close, Overlays } from './Overlays.ts';

export interface KnPickerItem<Value> {
  label: string;
  value: Value;
  isDestructive?: boolean;
}

/** One of a few, from a sheet at the bottom of the screen. */
export const KnPicker = {
  show<Value>(
    overlays: Overlays,
    items: readonly KnPickerItem<Value>[],
  ): Promise<Value | undefined> {
    return overlays.show<Value>((close) => <Picker items={items} close={close} />);
  },
};

interface PickerProps<Value> {
  items: readonly KnPickerItem<Value>[];
  close: Close<Value>;
}

function Picker<Value>({ items, close }: PickerProps<Value>) {
  const text = useText();
  return (
    <BottomSheet label={text('vl_common.choose')}>
      <div className={styles.items}>
        {items.map((item, index) => (
          <button
            key={index}
            type="button"
            className={`${styles.item} ${item.isDestructive ? styles.destructive : ''}`}
            onClick={() => close(item.value)}
          >
            {item.label}
          </button>
        ))}
      </div>
    </BottomSheet>
  );
}
