import { useEffect, useRef } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../../vl_common/utils/whenThereIsTime.ts';
import type { InputType } from './Input.tsx';
import { KeptVoiceButton } from './KeptVoiceButton.tsx';
import styles from './SendButton.module.css';
import { useHold } from './useHold.ts';
import type { VoiceRecorder } from './VoiceRecorder.ts';

interface VoiceButtonProps {
  recorder: VoiceRecorder;
  inputType$: ValueNotifier<InputType>;
}

/** In milliseconds. A shorter press only opens the panel. */
const TAP = 300;

/** Replaces the send button while there is no text. A tap opens the panel, and a long press records at once. */
export function VoiceButton({ recorder, inputType$ }: VoiceButtonProps) {
  const text = useText();
  const press = useRef({ start: 0, wasOpen: false });
  const state = useNotifier(recorder.state);
  const isOpen = useNotifier(inputType$) === 'voice';
  const isIdle = state.step === 'idle';

  useEffect(
    () => (isIdle ? whenThereIsTime(() => recorder.prepare()) : undefined),
    [isIdle, recorder],
  );

  function onDown() {
    press.current = { start: performance.now(), wasOpen: isOpen };
    void recorder.press();
    inputType$.value = 'voice';
  }

  function onUp() {
    const { start, wasOpen } = press.current;
    const isTap = performance.now() - start < TAP;
    // If the browser has asked for the microphone, the panel stays open, since people have to press again.
    const hasRecorded = recorder.state.value.step !== 'opening';
    if (isTap) recorder.cancel();
    else recorder.release();
    if (isTap ? wasOpen : hasRecorded) inputType$.value = 'default';
  }

  const hold = useHold({ recorder, onDown, onUp });
  if (state.step === 'kept')
    return <KeptVoiceButton recorder={recorder} voice={state.voice} inputType$={inputType$} />;
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={text('vl_chat_ui.record_voice')}
      aria-expanded={isOpen}
      {...hold}
      onClick={({ detail }) => {
        // A click from the keyboard or a screen reader.
        if (!detail) inputType$.value = isOpen ? 'default' : 'voice';
      }}
    >
      <KnIcon icon="mic" size="1.5rem" color="currentColor" />
    </button>
  );
}
