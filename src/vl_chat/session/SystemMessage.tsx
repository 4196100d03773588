import { KnText } from '../../vl_common/component/KnText.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './SystemMessage.module.css';

/** A notice between the messages. */
export function SystemMessage({ text }: { text: string }) {
  return (
    <div className={styles.notice}>
      <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant} textAlign="center" dir="auto">
        {text}
      </KnText.labelSmall>
    </div>
  );
}
