import styles from './KnCheckbox.module.css';

interface KnCheckboxProps {
  value: boolean;
  /** The side of the square it stands in: `Adapt.px(32)`. */
  size: string;
}

/** Only shows whether something is chosen: the row around it takes the taps. */
export function KnCheckbox({ value, size }: KnCheckboxProps) {
  return (
    <span aria-hidden className={styles.square} style={{ width: size, height: size }}>
      <svg aria-hidden="true" className={value ? styles.ticked : styles.empty} viewBox="0 0 18 18">
        <rect x="1" y="1" width="16" height="16" rx="1" />
        {value && <path d="M4 9.2 7.6 12.8 14 5.6" />}
      </svg>
    </span>
  );
}
