import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './UploadProgress.module.css';

/** A ring that closes while a file goes to its server. From 0 to 1. */
export function UploadProgress({ progress$ }: { progress$: ValueNotifier<number> }) {
  const text = useText();
  const percent = Math.round(useNotifier(progress$) * 100);
  return (
    <svg
      role="progressbar"
      aria-label={text('vl_common.loading')}
      aria-valuenow={percent}
      className={styles.ring}
      viewBox="0 0 40 40"
    >
      <circle cx="20" cy="20" r="17.5" />
      <circle cx="20" cy="20" r="17.5" pathLength="100" strokeDasharray={`${percent} 100`} />
    </svg>
  );
}
