import styles from './KnRadio.module.css';

interface KnRadioProps<Value> {
  value: Value;
  groupValue: Value | undefined;
}

/**
 * Only shows which one is chosen: the row around it takes the taps. For other modules: nobody here calls it yet.
 */
export function KnRadio<Value>({ value, groupValue }: KnRadioProps<Value>) {
  return (
    <span aria-hidden className={styles.square}>
      <span className={value === groupValue ? styles.chosen : styles.empty} />
    </span>
  );
}
