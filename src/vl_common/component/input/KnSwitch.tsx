import styles from './KnSwitch.module.css';

interface KnSwitchProps {
  value: boolean;
  /** Without it the switch is disabled. */
  onChanged?: (value: boolean) => void;
  'aria-label'?: string;
  'aria-labelledby'?: string;
}

export function KnSwitch({ value, onChanged, ...name }: KnSwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      data-acts
      className={styles.switch}
      checked={value}
      aria-checked={value}
      disabled={!onChanged}
      onChange={(event) => onChanged?.(event.target.checked)}
      {...name}
    />
  );
}
