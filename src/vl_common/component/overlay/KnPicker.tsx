import { KnPlatformStyle } from '../../../vl_theme/KnPlatformStyle.ts';
import { useText } from '../../utils/useText.ts';
import { BottomSheet } from './BottomSheet.tsx';
import styles from './KnPicker.module.css';
import type { Close, Overlays } from './Overlays.ts';

export interface KnPickerItem<Value> {
  label: string;
  value: Value;
  isDestructive?: boolean;
}

/** Lets people choose one of a few options, in a sheet at the bottom of the screen. */
export const KnPicker = {
  show<Value>(
    overlays: Overlays,
    items: readonly KnPickerItem<Value>[],
    title?: string,
  ): Promise<Value | undefined> {
    return overlays.show<Value>((close) => <Picker items={items} close={close} title={title} />);
  },
};

interface PickerProps<Value> {
  items: readonly KnPickerItem<Value>[];
  close: Close<Value>;
  title: string | undefined;
}

function Picker<Value>({ items, close, title }: PickerProps<Value>) {
  const text = useText();
  return (
    <BottomSheet label={title ?? text('vl_common.choose')} className={styles.sheet}>
      <div className={styles.items}>
        {title && <h2 className={styles.title}>{title}</h2>}
        {items.map((item, index) => (
          <button
            key={index}
            type="button"
            data-acts
            className={`${styles.item} ${item.isDestructive ? styles.destructive : ''}`}
            onClick={() => close(item.value)}
          >
            {item.label}
          </button>
        ))}
      </div>
      {!KnPlatformStyle.isMaterial && (
        <button type="button" className={`${styles.item} ${styles.cancel}`} onClick={() => close()}>
          {text('vl_common.cancel')}
        </button>
      )}
    </BottomSheet>
  );
}
