import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { UIMessageStatus } from '../models/UIMessage.ts';
import styles from './MessageStatus.module.css';

const SIZE = Adapt.px(20);

export function MessageStatus({ status, onTap }: { status?: UIMessageStatus; onTap: () => void }) {
  if (status === UIMessageStatus.sending) return <Sending />;
  if (status !== UIMessageStatus.error && status !== UIMessageStatus.warning) return null;
  return <Trouble isFailed={status === UIMessageStatus.error} onTap={onTap} />;
}

function Sending() {
  const text = useText();
  return (
    <div className={styles.sending}>
      <KnProgressIndicator.circular size={SIZE} label={text('vl_home.waiting_to_be_sent')} />
    </div>
  );
}

function Trouble({ isFailed, onTap }: { isFailed: boolean; onTap: () => void }) {
  const text = useText();
  const icon = isFailed ? 'message_status_fail_icon' : 'message_status_warn_icon';
  const label = text(
    isFailed ? 'vl_chat_ui.not_sent_send_again' : 'vl_chat.gift_wrapped_message_warning',
  );
  return (
    <button type="button" className={styles.button} aria-label={label} onClick={onTap}>
      <KnIcon icon={icon} size={SIZE} color={ColorToken.error} />
    </button>
  );
}
