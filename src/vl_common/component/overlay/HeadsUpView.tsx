import { useState } from 'react';
import { createPortal } from 'react-dom';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { useNotifier } from '../../utils/useNotifier.ts';
import { useText } from '../../utils/useText.ts';
import styles from './HeadsUpView.module.css';
import type { HeadsUp } from './Overlays.ts';

/** The toast or the loading sign. Touches go through it, so the page below stays usable. */
export function HeadsUpView({ headsUp }: { headsUp: ValueNotifier<HeadsUp | undefined> }) {
  const text = useText();
  const shown = useNotifier(headsUp);
  const [last, setLast] = useState(shown);
  if (shown && shown !== last) setLast(shown); // what fades out keeps its text

  return createPortal(
    <div role="status" aria-live="polite" className={styles.place}>
      {last && (
        <div className={`${styles[last.kind]} ${shown ? '' : styles.leaving}`}>
          {last.kind === 'loading' && (
            <span role="img" aria-label={text('vl_common.loading')} className={styles.ring} />
          )}
          {last.text}
        </div>
      )}
    </div>,
    document.body,
  );
}
