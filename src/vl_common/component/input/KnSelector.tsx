import { type ReactNode, useId } from 'react';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { useNotifier } from '../../utils/useNotifier.ts';
import { KnIcon } from '../KnIcon.tsx';
import styles from './KnSelector.module.css';

export interface KnSelectorItem<Value> {
  value: Value;
  label: ReactNode;
}

interface KnSelectorProps<Value> {
  items: readonly KnSelectorItem<Value>[];
  /** The screen owns it, and may listen to it and change it, too. */
  value$: ValueNotifier<Value | undefined>;
}

/** Lets people choose one of two or three options that stand side by side. */
export function KnSelector<Value>({ items, value$ }: KnSelectorProps<Value>) {
  const chosen = useNotifier(value$);
  const name = useId();
  return (
    <div role="radiogroup" className={styles.selector}>
      {items.map((item, index) => (
        <label key={index} className={styles.segment}>
          <input
            type="radio"
            name={name}
            checked={item.value === chosen}
            onChange={() => {
              value$.value = item.value;
            }}
          />
          {item.value === chosen && <KnIcon icon="check" size="18px" color="currentColor" />}
          <span className={styles.label}>{item.label}</span>
        </label>
      ))}
    </div>
  );
}
