import { type NoticeKind, noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import type { UISystemMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { InlineIcon } from '../../vl_common/component/InlineIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnTextHighlight } from '../../vl_common/component/KnTextHighlight.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { NoticeText } from '../../vl_common/widgets/NoticeText.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './SystemMessage.module.css';
import { TechnologyIntroductionPage } from './TechnologyIntroductionPage.tsx';

/** Notices that stand at the beginning of a chat. */
const beginnings = new Set<NoticeKind | undefined>([
  'selfChatStarted',
  'chatStarted',
  'groupStarted',
  'invitedToChat',
  'invitedToGroup',
]);

/** A notice between the messages. The first one of a chat leads to what protects it. */
export function SystemMessage({ message }: { message: UISystemMessage }) {
  const text = useText();
  const { navigator } = useApp();
  const content = String(message.metadata.text);
  const notice = noticeContent.read(content);
  const isFirst = beginnings.has(notice?.kind);
  const more = text('vl_login.learn_more');
  const onTap = () => void navigator.pushPage(<TechnologyIntroductionPage />, 'present');
  return (
    <div className={styles.notice}>
      <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant} textAlign="center">
        {isFirst && <InlineIcon icon="shield" />}
        <NoticeText content={content} />
        {notice?.files?.map((name, i) => (
          <bdi key={i} className={styles.file}>
            {name}
          </bdi>
        ))}
        {isFirst && ' '}
        {isFirst && <KnTextHighlight text={more} rules={[{ pattern: more, onTap }]} />}
      </KnText.labelSmall>
    </div>
  );
}
