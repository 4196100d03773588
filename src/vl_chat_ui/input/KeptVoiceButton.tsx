import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { useOverlays } from '../../vl_common/component/overlay/OverlaysView.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { InputType } from './Input.tsx';
import { inTenths } from './inTenths.ts';
import styles from './SendButton.module.css';
import { SendButton } from './SendButton.tsx';
import type { SpokenVoice, VoiceRecorder } from './VoiceRecorder.ts';

interface KeptVoiceButtonProps {
  recorder: VoiceRecorder;
  voice: SpokenVoice;
  inputType$: ValueNotifier<InputType>;
}

/** Replaces the microphone's button while a voice waits: sends it when its panel is open, and otherwise opens that. */
export function KeptVoiceButton({ recorder, voice, inputType$ }: KeptVoiceButtonProps) {
  const text = useText();
  const overlays = useOverlays();
  const isOpen = useNotifier(inputType$) === 'voice';

  function send() {
    recorder.sendKept();
    inputType$.value = 'default';
  }

  if (isOpen) return <SendButton onPressed={send} />;
  return (
    <button
      type="button"
      className={`${styles.button} ${styles.waiting}`}
      aria-label={text('vl_chat_ui.voice_waits', { durationInSeconds: inTenths(voice.seconds) })}
      onClick={() => {
        overlays.holdSecondTap(); // “Send” comes in this place
        inputType$.value = 'voice';
      }}
    >
      <KnIcon icon="mic" size="1.5rem" color="currentColor" />
    </button>
  );
}
