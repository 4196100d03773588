import { useRef } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { useOverlays } from '../../vl_common/component/overlay/OverlaysView.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './SendButton.module.css';

interface SendButtonProps {
  onPressed?: (by: { isKey: boolean }) => void;
}

/** The button's place stays empty while there is nothing to send. */
export function SendButton({ onPressed }: SendButtonProps) {
  const text = useText();
  const overlays = useOverlays();
  const isPressed = useRef(false);
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={text('vl_chat.send')}
      disabled={!onPressed}
      onPointerDown={(event) => {
        event.preventDefault(); // the field keeps the focus, and the phone its keyboard
        isPressed.current = true;
      }}
      onClick={({ detail }) => {
        // A call may have ended a recording: the finger that leaves now came down on the microphone's button.
        if (detail && !isPressed.current) return;
        isPressed.current = false;
        overlays.holdSecondTap(); // the microphone's button comes in this place
        onPressed?.({ isKey: detail === 0 });
      }}
    >
      <KnIcon icon="chat_send" size="1.5rem" color="currentColor" />
    </button>
  );
}
