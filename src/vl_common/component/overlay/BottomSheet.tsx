import { Drawer } from '@base-ui/react/drawer';
import type { ReactNode, RefObject } from 'react';
import styles from './BottomSheet.module.css';
import { useModal } from './OverlaysView.tsx';

interface BottomSheetProps {
  /** The name of the sheet for screen readers. */
  label: string;
  className?: string;
  initialFocus?: RefObject<HTMLElement | null>;
  children: ReactNode;
}

/** Rises from below. A swipe down, a tap beside it, Escape and the phone's back button close it. */
export function BottomSheet(props: BottomSheetProps) {
  const { label, className = '', initialFocus, children } = props;
  const modal = useModal();
  return (
    <Drawer.Root {...modal}>
      <Drawer.Portal>
        <Drawer.Backdrop className={styles.scrim} />
        <Drawer.Viewport data-acts className={styles.viewport}>
          <Drawer.Popup
            finalFocus={false}
            aria-label={label}
            className={`${styles.sheet} ${className}`}
            initialFocus={initialFocus}
          >
            <Drawer.Content>{children}</Drawer.Content>
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  );
}
