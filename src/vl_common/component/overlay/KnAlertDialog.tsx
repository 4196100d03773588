import { Dialog } from '@base-ui/react/dialog';
import { type ReactNode, useRef } from 'react';
import { useText } from '../../utils/useText.ts';
import { KnAlertAction } from './KnAlertAction.tsx';
import styles from './KnAlertDialog.module.css';
import type { Close, Overlays } from './Overlays.ts';
import { useModal } from './OverlaysView.tsx';

interface AlertOptions {
  /** Without a title the dialog says "Note". With an empty one there is no title. */
  title?: string;
  content?: ReactNode;
  /** Whether a tap beside the dialog closes it. */
  barrierDismissible?: boolean;
}

interface Question extends AlertOptions {
  /** What the button says that goes on. */
  confirmText: ReactNode;
  isDestructive?: boolean;
  /** Whether Enter goes on. Otherwise it cancels. */
  isDefault?: boolean;
}

/** Asks or tells something in the middle of the screen. */
export const KnAlertDialog = {
  /** Asks whether to go on, with "Cancel" beside the button that does. Returns whether people want it. */
  async confirm(overlays: Overlays, question: Question): Promise<boolean> {
    const { confirmText, isDestructive, isDefault, ...options } = question;
    const goOn = { label: confirmText, value: true, isDestructive, isDefault };
    const answer = await KnAlertDialog.show(overlays, [KnAlertAction.cancel, goOn], options);
    return answer === true;
  },

  /** Returns the value of the chosen action, or nothing when the dialog is closed without one. */
  show<Value>(
    overlays: Overlays,
    actions: readonly KnAlertAction<Value>[],
    options: AlertOptions = {},
  ): Promise<Value | undefined> {
    return overlays.show<Value>((close) => <Alert {...options} actions={actions} close={close} />);
  },

  /** Shows what speaks for itself, without a title. */
  showWithWidget<Value>(
    overlays: Overlays,
    content: ReactNode,
    actions: readonly KnAlertAction<Value>[],
  ): Promise<Value | undefined> {
    return KnAlertDialog.show(overlays, actions, { title: '', content });
  },
};

interface AlertProps<Value> extends AlertOptions {
  actions: readonly KnAlertAction<Value>[];
  close: Close<Value>;
}

function Alert<Value>(props: AlertProps<Value>) {
  const { actions, close, title, content, barrierDismissible = true } = props;
  const text = useText();
  const titleLine = title ?? text('vl_common.alert');
  const modal = useModal();
  const defaultAction = actions.findIndex(({ isDefault }) => isDefault);
  const focused = useRef<HTMLButtonElement>(null);
  // Before the first touch the browser would draw a frame around the button, as if it were the right answer.
  const focusUnseen = () => focused.current?.focus({ focusVisible: false });
  return (
    <Dialog.Root {...modal} disablePointerDismissal={!barrierDismissible}>
      <Dialog.Portal>
        <Dialog.Backdrop data-acts className={styles.scrim} />
        <Dialog.Popup
          role="alertdialog"
          aria-label={titleLine ? undefined : text('vl_common.alertDialogLabel')}
          className={styles.dialog}
          initialFocus={navigator.userActivation.hasBeenActive ? focused : focusUnseen}
          finalFocus={false}
        >
          {titleLine && <Dialog.Title className={styles.title}>{titleLine}</Dialog.Title>}
          {content && (
            <Dialog.Description render={<div />} className={styles.content}>
              {content}
            </Dialog.Description>
          )}
          <div className={styles.actions}>
            {actions.map((action, index) => (
              <button
                key={index}
                ref={index === Math.max(0, defaultAction) ? focused : undefined}
                type="button"
                data-acts
                className={`${styles.action} ${action.isDestructive ? styles.destructive : ''}`}
                onClick={() => close(action.value)}
              >
                {action.label}
              </button>
            ))}
          </div>
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
