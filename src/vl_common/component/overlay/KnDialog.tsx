import { Dialog } from '@base-ui/react/dialog';
import type { ReactNode } from 'react';
import { InputBottomSheet, type InputOptions } from './InputBottomSheet.tsx';
import styles from './KnDialog.module.css';
import type { Close, Overlays } from './Overlays.ts';
import { useModal } from './OverlaysView.tsx';

export const KnDialog = {
  /** Any content in a card in the middle of the screen. Returns the value with which the content closes it. */
  show<Result>(
    overlays: Overlays,
    /** The name of the dialog for screen readers. */
    label: string,
    draw: (close: Close<Result>) => ReactNode,
  ): Promise<Result | undefined> {
    return overlays.show<Result>((close) => <Card label={label}>{draw(close)}</Card>);
  },

  /**
   * Asks for a line of text. Returns it when `onConfirm` has accepted it, also if people have closed the sheet by then and
   * it was too late to stop.
   */
  async showInputDialog(overlays: Overlays, options: InputOptions): Promise<string | undefined> {
    const closing = new AbortController();
    let accepted: Promise<string | undefined> = Promise.resolve(undefined);
    const onConfirm = (text: string) => {
      const confirming = options.onConfirm(text, closing.signal);
      accepted = confirming
        .then((isAccepted) => (isAccepted ? text : undefined))
        .catch(() => undefined);
      return confirming;
    };
    const answer = await overlays.show<string>((close) => (
      <InputBottomSheet {...options} onConfirm={onConfirm} close={close} />
    ));
    closing.abort();
    return answer ?? accepted;
  },
};

function Card({ label, children }: { label: string; children: ReactNode }) {
  const modal = useModal();
  return (
    <Dialog.Root {...modal}>
      <Dialog.Portal>
        <Dialog.Backdrop data-acts className={styles.scrim} />
        <Dialog.Popup finalFocus={false} aria-label={label} className={styles.card}>
          {children}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
