import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { UIMessageStatus } from '../models/UIMessage.ts';

const SIZE = Adapt.px(20);

export function MessageStatus({ status, onTap }: { status?: UIMessageStatus; onTap: () => void }) {
  if (status === UIMessageStatus.sending) return <KnProgressIndicator.circular size={SIZE} />;
  if (status !== UIMessageStatus.error && status !== UIMessageStatus.warning) return null;
  const icon = status === 'error' ? 'message_status_fail_icon' : 'message_status_warn_icon';
  return (
    <button type="button" onClick={onTap}>
      <KnIcon icon={icon} size={SIZE} color={ColorToken.error} />
    </button>
  );
}
