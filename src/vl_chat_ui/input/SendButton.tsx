import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './SendButton.module.css';

/** The button's place stays empty while there is nothing to send. */
export function SendButton({ onPressed }: { onPressed?: () => void }) {
  const text = useText();
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={text('vl_chat.send')}
      disabled={!onPressed}
      // The field keeps the focus, and the phone its keyboard.
      onPointerDown={(event) => event.preventDefault()}
      onClick={onPressed}
    >
      <KnIcon icon="chat_send" size="1.5rem" color="currentColor" />
    </button>
  );
}
