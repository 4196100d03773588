import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { focusOnOpening } from '../vl_common/component/input/focusOnOpening.ts';
import { useOverlays } from '../vl_common/component/overlay/OverlaysView.tsx';
import { useFocusReturn } from '../vl_common/component/overlay/useFocusReturn.ts';
import { useIsCurrentPage } from '../vl_common/navigator/NavigatorView.tsx';
import { useText } from '../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { KnPlatformStyle } from '../vl_theme/KnPlatformStyle.ts';
import styles from './SideDrawer.module.css';
import { useDrawerDrag } from './useDrawerDrag.ts';

interface SideDrawerProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  drawer: ReactNode;
  children: ReactNode;
}

/** Shows `drawer` beside the page, or on an iPhone in a sheet above it. */
export function SideDrawer(props: SideDrawerProps) {
  return KnPlatformStyle.isMaterial ? <Drawer {...props} /> : <Sheet {...props} />;
}

function Sheet({ isOpen, onOpenChange, drawer, children }: SideDrawerProps) {
  const { navigator } = useApp();
  useEffect(() => {
    if (!isOpen) return;
    const close = () => onOpenChange(false);
    const page = (
      <Panel ref={focusOnOpening} className={styles.sheet} close={close}>
        {drawer}
      </Panel>
    );
    void navigator.pushPage(page, 'present').then(close);
    const sheet = navigator.stack.entries.value.at(-1);
    return () => void (sheet && navigator.stack.close(sheet));
  }, [isOpen]);
  return children;
}

/** Comes in beside the page and follows the finger. Other pages cover both. */
function Drawer({ isOpen, onOpenChange, drawer, children }: SideDrawerProps) {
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
      <Panel
        ref={panel}
        className={styles.drawer}
        inert={!isOpen}
        close={() => onOpenChange(false)}
      >
        {isMade && drawer}
      </Panel>
    </div>
  );
}

function Panel({ close, ...panel }: ComponentProps<'div'> & { close: () => void }) {
  const text = useText();
  return (
    <div
      role="dialog"
      aria-label={text('vl_usercenter.str_settings')}
      tabIndex={-1}
      onKeyDown={({ key }) => {
        if (key === 'Escape') close();
      }}
      {...panel}
    />
  );
}
