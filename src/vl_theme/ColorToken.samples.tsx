import styles from './ColorToken.samples.module.css';
import { ColorToken } from './ColorToken.ts';

export function Samples() {
  return (
    <div className={styles.colors}>
      {Object.entries(ColorToken).map(([name, color]) => (
        <div key={name} className={styles.color}>
          <div className={styles.swatch} style={{ background: color }} />
          {name}
        </div>
      ))}
    </div>
  );
}
