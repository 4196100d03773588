import { useEffect } from 'react';
import { MessageStatus } from '../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../chatcore/chat/messages/MessageType.ts';
import { InlineIcon } from '../vl_common/component/InlineIcon.tsx';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { keptText } from '../vl_common/hub/keptText.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { shortenAuthor } from '../vl_common/utils/shorten.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { NoticeText } from '../vl_common/widgets/NoticeText.tsx';
import { useNames } from '../vl_common/widgets/useNames.ts';
import { WrittenText } from '../vl_common/widgets/WrittenText.tsx';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './SessionPreview.module.css';

/**
 * The newest message of a chat. What people write comes after their name, and what the app says after an icon: nobody
 * can write something that passes for a notice or a call.
 */
export function SessionPreview({ session }: { session: ChatSessionModelISAR }) {
  const { content, contentType, contentSender, contentStatus, isSingleChat } = session;
  const text = useText();
  if (!content) return null;
  if (contentType === MessageType.system)
    return (
      <>
        <InlineIcon icon="info" />
        <NoticeText content={content} />
      </>
    );
  if (contentType === MessageType.call)
    return (
      <>
        <InlineIcon icon="icon_message_call" />
        {keptText.read(session, text)}
      </>
    );
  return (
    <>
      <Unsent status={contentStatus} />
      {contentSender && <Sender pubKey={contentSender} isHeardOnly={isSingleChat} />}
      <WrittenText text={keptText.read(session, text)} />
    </>
  );
}

/** The sign of a message that waits or has failed. It appears late, since most are sent before. */
function Unsent({ status }: { status: number | undefined }) {
  const text = useText();
  if (status === MessageStatus.failed)
    return (
      <span role="img" aria-label={text('vl_home.not_sent')}>
        <InlineIcon icon="message_status_fail_icon" color={ColorToken.error} />
      </span>
    );
  if (status !== MessageStatus.sending) return null;
  return (
    <span role="img" aria-label={text('vl_home.waiting_to_be_sent')} className={styles.waiting}>
      <InlineIcon icon="schedule" />
    </span>
  );
}

/** The author's name. In a chat of two only screen readers say it: the row shows the name already. */
function Sender({ pubKey, isHeardOnly }: { pubKey: string; isHeardOnly: boolean }) {
  const text = useText();
  const { account } = useNames();
  const user = useNotifier(account.getUserNotifier(pubKey));
  // The author of a message in a channel may be unknown here.
  useEffect(() => {
    account.getUserInfo(pubKey).catch(() => {}); // the short key stays
  }, [account, pubKey]);
  const name = pubKey === account.currentPubKey ? text('vl_chat.you') : getUserShowName(user);
  if (isHeardOnly) return <span role="img" aria-label={text('vl_common.colon', { first: name })} />;
  return (
    <>
      <bdi>{shortenAuthor(name)}</bdi>
      {text('vl_common.colon', { first: '', second: '' })}
    </>
  );
}
