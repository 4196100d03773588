import { useEffect } from 'react';
import { LONGEST_VOICE } from '../../platform/RecordVoice.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { whenHidden } from '../../platform/whenHidden.ts';
import { CommonImage } from '../../vl_common/component/image/CommonImage.tsx';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './InputVoicePage.module.css';
import { inTenths } from './inTenths.ts';
import { useHold } from './useHold.ts';
import type { VoiceRecorder, VoiceState } from './VoiceRecorder.ts';

const NOTHING = new ValueNotifier(0);

/** The panel below the field: a button to hold while talking, and the length of the recording. */
export function InputVoicePage({ recorder }: { recorder: VoiceRecorder }) {
  const text = useText();
  const state = useNotifier(recorder.state);
  const isRecording = state.step === 'recording';
  const recorded = useNotifier(isRecording ? state.recording.seconds : NOTHING);
  const hold = useHold({
    recorder,
    onDown: () => void recorder.press(),
    onUp: () => recorder.release(),
  });
  // A phone may end a hidden page, and reports no lifted finger to it.
  useEffect(() => whenHidden(() => recorder.interrupt()), [recorder]);

  const isKept = state.step === 'kept';
  const seconds = isKept ? state.voice.seconds : recorded;
  const hint = text(hintFor(state.step, recorded), { durationInSeconds: inTenths(seconds) });
  return (
    <div className={styles.page}>
      <span className={styles.waves}>
        <CommonImage name="recorder_bg_color" width="100%" height="100%" fit="contain" />
      </span>
      <div className={styles.cancel} role="status">
        {isRecording && state.isCancelling && (
          <KnText.bodyMedium>{text('vl_chat_ui.release_to_cancel')}</KnText.bodyMedium>
        )}
      </div>
      <button
        type="button"
        className={styles.button}
        aria-label={text('vl_chat_ui.record_voice')}
        aria-pressed={isRecording}
        disabled={isKept}
        {...hold}
        onClick={({ detail }) => {
          // A click from the keyboard or a screen reader, with which the button cannot be held.
          if (!detail) isRecording ? recorder.release() : void recorder.press();
        }}
      >
        <CommonImage name="recorder_btn_active" size={Adapt.px(90)} />
        <svg aria-hidden="true" className={styles.ring} viewBox="0 0 101 101">
          <circle cx="50.5" cy="50.5" r="48.5" />
          <circle
            cx="50.5"
            cy="50.5"
            r="48.5"
            pathLength={LONGEST_VOICE}
            strokeDasharray={`${isRecording ? seconds : 0} ${LONGEST_VOICE}`}
          />
        </svg>
      </button>
      {isKept && (
        <button
          type="button"
          className={styles.delete}
          aria-label={text('vl_chat.delete')}
          onClick={() => recorder.deleteKept()}
        >
          <KnIcon icon="delete" color="currentColor" />
        </button>
      )}
      <div className={styles.hint}>
        <KnText.bodyMedium>{hint}</KnText.bodyMedium>
      </div>
    </div>
  );
}

/** Says that it records only when sound has come: what people say before that is lost. */
function hintFor(step: VoiceState['step'], recorded: number): string {
  if (step === 'kept') return 'vl_chat_ui.voice_waits';
  return recorded ? 'vl_chat_ui.recording' : 'vl_chat_ui.record_hint';
}
