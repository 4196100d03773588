import { createContext, type ReactNode, useContext, useEffect } from 'react';
import { useNotifier } from '../../utils/useNotifier.ts';
import { HeadsUpView } from './HeadsUpView.tsx';
import { holdSecondTap } from './holdSecondTap.ts';
import type { Overlays, ShownOverlay } from './Overlays.ts';
import { useFocusReturn } from './useFocusReturn.ts';

const OverlaysContext = createContext<Overlays | undefined>(undefined);
const ShownOverlayContext = createContext<ShownOverlay | undefined>(undefined);

/** Stands around all pages and draws above them what is shown with `overlays`. */
export function OverlaysView({ overlays, children }: { overlays: Overlays; children: ReactNode }) {
  const shown = useNotifier(overlays.shown);
  useEffect(() => holdSecondTap(overlays), [overlays]);
  return (
    <OverlaysContext value={overlays}>
      {children}
      {shown.map((overlay) => (
        <ShownOverlayContext key={overlay.id} value={overlay}>
          {overlay.content}
        </ShownOverlayContext>
      ))}
      <HeadsUpView headsUp={overlays.headsUp} />
    </OverlaysContext>
  );
}

export function useOverlays(): Overlays {
  const overlays = useContext(OverlaysContext);
  if (!overlays) throw new Error('There is no OverlaysView around this component');
  return overlays;
}

/** Returns the props with which a dialog or sheet of the library opens and closes together with its overlay. */
export function useModal() {
  const overlay = useContext(ShownOverlayContext);
  if (!overlay) throw new Error('A dialog is shown with Overlays');
  useFocusReturn(overlay.isOpen);
  return {
    open: overlay.isOpen,
    onOpenChange(isOpen: boolean) {
      if (!isOpen) overlay.close();
    },
    onOpenChangeComplete(isOpen: boolean) {
      if (!isOpen) overlay.remove();
    },
  };
}
