import { CallMessageState, type CallOutcome } from '../../chatcore/chat/calls/CallMessage.ts';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { formatDuration } from '../../vl_common/utils/VLDateUtils.ts';
import styles from './ChatCallMessage.module.css';

interface ChatCallMessageProps {
  call: CallOutcome;
  /** The user has called. */
  isMe: boolean;
}

/** What became of a call. A tap calls again: the bubble around it handles that. */
export function ChatCallMessage({ call, isMe }: ChatCallMessageProps) {
  const text = useText();
  const { duration, media, state } = call;
  const isVideo = media === 'video';
  const voiceIcon = isMe ? 'phone_forwarded' : 'phone_callback';
  const look = `${styles.icon} ${isMe ? styles.own : ''} ${duration ? '' : styles.unanswered}`;
  const reason = outcomes[state]?.[isMe ? 'caller' : 'called'];
  const outcome = duration
    ? text('vl_chat.call_duration', { duration: formatDuration(duration / 1000) })
    : reason && text(reason);
  return (
    <button type="button" data-acts className={styles.call}>
      <span className={look}>
        <KnIcon icon={isVideo ? 'videocam' : voiceIcon} size={Adapt.px(20)} color="currentColor" />
      </span>
      <span>
        <KnText.titleMedium>
          {text(isVideo ? 'vl_chat.video_call' : 'vl_chat.voice_call')}
        </KnText.titleMedium>
        {outcome && (
          <span className={styles.outcome}>
            <KnText.titleSmall>{outcome}</KnText.titleSmall>
          </span>
        )}
      </span>
    </button>
  );
}

/** Why nobody talked. Nothing for a call that ended in the middle. */
const outcomes: Partial<Record<CallMessageState, { caller: string; called: string }>> = {
  [CallMessageState.reject]: {
    caller: 'vl_chat.call_rejected_by_other',
    called: 'vl_chat.call_rejected',
  },
  [CallMessageState.cancel]: { caller: 'vl_chat.call_canceled', called: 'vl_chat.call_canceled' },
  [CallMessageState.timeout]: { caller: 'vl_chat.call_timeout', called: 'vl_chat.call_timeout' },
  [CallMessageState.inCalling]: {
    caller: 'vl_chat.call_busy',
    called: 'vl_chat.call_busy_not_answered',
  },
};
