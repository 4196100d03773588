import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useOverlays } from '../vl_common/component/overlay/OverlaysView.tsx';
import { useFocusReturn } from '../vl_common/component/overlay/useFocusReturn.ts';
import { useIsCurrentPage } from '../vl_common/navigator/NavigatorView.tsx';
import { useText } from '../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import styles from './SideDrawer.module.css';
import { useDrawerDrag } from './useDrawerDrag.ts';

interface SideDrawerProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  drawer: ReactNode;
  children: ReactNode;
}

/** Comes in beside a page and follows the finger. It belongs to the page: others cover both. */
export function SideDrawer({ isOpen, onOpenChange, drawer, children }: SideDrawerProps) {
  const text = useText();
  const overlays = useOverlays();
  const isCurrent = useIsCurrentPage();
  const panel = useRef<HTMLDivElement>(null);
  const drag = useDrawerDrag(isOpen, onOpenChange);
  const [isMade, setMade] = useState(false);

  useEffect(() => whenThereIsTime(() => setMade(true)), []);
  if (isOpen && !isMade) setMade(true);

  useFocusReturn(isOpen);
  useEffect(() => {
    if (!isOpen || !isCurrent) return;
    if (!panel.current?.contains(document.activeElement)) panel.current?.focus();
    return overlays.opened(() => onOpenChange(false));
  }, [isOpen, isCurrent, overlays, onOpenChange]);

  function onKeyDown({ key }: KeyboardEvent) {
    if (key === 'Escape') onOpenChange(false);
  }

  return (
    <div className={styles.frame} data-open={isOpen || undefined} {...drag}>
      <div className={styles.page} inert={isOpen}>
        {children}
      </div>
      <button
        type="button"
        tabIndex={-1}
        className={styles.scrim}
        aria-label={text('vl_common.close')}
        inert={!isOpen}
        onClick={() => onOpenChange(false)}
      />
      <div
        ref={panel}
        role="dialog"
        aria-label={text('vl_usercenter.str_settings')}
        tabIndex={-1}
        className={styles.drawer}
        inert={!isOpen}
        onKeyDown={onKeyDown}
      >
        {isMade && drawer}
      </div>
    </div>
  );
}
