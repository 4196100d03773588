import type { Ref } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { minutesAndSeconds } from '../../vl_common/utils/VLDateUtils.ts';
import styles from './VoiceMessage.module.css';

interface VoiceMessageProps {
  ref?: Ref<HTMLElement>;
  /** In seconds. Missing until the voice is loaded. */
  duration?: number | undefined;
  /** In seconds. Missing while the voice is not played. */
  position?: number | undefined;
  isPlaying: boolean;
}

/** A voice message: a button, dots that fill while it plays, and its length. The bubble around it takes the taps. */
export function VoiceMessage({ ref, duration, position, isPlaying }: VoiceMessageProps) {
  const text = useText();
  const dots = dotsOf(duration ?? 0);
  const filled = position === undefined || !duration ? dots : (position / duration) * dots;
  const time = duration === undefined ? '' : minutesAndSeconds(Math.floor(position ?? duration));
  return (
    <span ref={ref} className={styles.voice}>
      <button
        type="button"
        className={styles.button}
        aria-label={text(isPlaying ? 'vl_chat_ui.pause_voice' : 'vl_chat_ui.play_voice')}
      >
        <KnIcon
          icon={isPlaying ? 'chat_voice_pause_icon' : 'chat_voice_play_icon'}
          size={Adapt.px(32)}
          color="currentColor"
        />
      </button>
      <span className={styles.dots} aria-hidden="true">
        {Array.from({ length: dots }, (_, i) => (
          <span key={i} data-filled={i < filled || undefined} />
        ))}
      </span>
      <span className={styles.time}>
        <KnText.labelMedium>{text('vl_common.number', { number: time })}</KnText.labelMedium>
      </span>
    </span>
  );
}

/** Returns how many dots stand for a voice: from 4 to 13, a few more for twice the length. */
function dotsOf(duration: number): number {
  const seconds = Math.floor(duration);
  if (seconds <= 0) return 4;
  return seconds > 60 ? 13 : Math.floor((Math.log(seconds) * 9) / Math.log(60) + 4);
}
