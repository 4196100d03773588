import type { ReactNode } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import styles from './DecryptionOverlay.module.css';

interface DecryptionOverlayProps {
  isDecrypting: boolean;
  children: ReactNode;
}

/** A padlock over a picture that is being fetched and unlocked. It turns and fades when the picture is there. */
export function DecryptionOverlay({ isDecrypting, children }: DecryptionOverlayProps) {
  return (
    <>
      {children}
      <span className={`${styles.mask} ${isDecrypting ? '' : styles.open}`}>
        <span className={styles.lock}>
          <KnIcon icon="lock" size={Adapt.px(40)} color="currentColor" />
        </span>
      </span>
    </>
  );
}
