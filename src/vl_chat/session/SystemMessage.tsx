import type { UISystemMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnTextHighlight } from '../../vl_common/component/KnTextHighlight.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { beginsChat } from '../message/getSystemMessageText.ts';
import { messagePreviewText } from '../message/messagePreviewText.ts';
import styles from './SystemMessage.module.css';
import { TechnologyIntroductionPage } from './TechnologyIntroductionPage.tsx';

/** A notice between the messages. The first one of a chat leads to what protects it. */
export function SystemMessage({ message }: { message: UISystemMessage }) {
  const text = useText();
  const { navigator } = useApp();
  const notice = messagePreviewText(message, text);
  const isFirst = beginsChat(String(message.metadata.text));
  const more = text('vl_login.learn_more');
  const onTap = () => void navigator.pushPage(<TechnologyIntroductionPage />, 'present');
  return (
    <div className={styles.notice}>
      <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant} textAlign="center" dir="auto">
        {isFirst && <KnIcon icon="shield" size="14px" color={ColorToken.onSurfaceVariant} />}
        {notice}
        {isFirst && ' '}
        {isFirst && <KnTextHighlight text={more} rules={[{ pattern: more, onTap }]} />}
      </KnText.labelSmall>
    </div>
  );
}
