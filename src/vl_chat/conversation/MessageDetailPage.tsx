import { useEffect, useState } from 'react';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useCore, type VLApp } from '../../vl_common/VLApp.ts';
import { answerTo, propertiesOf } from '../message/messageDetails.ts';
import styles from './MessageDetailPage.module.css';

export const MessageDetailPage = {
  open(app: VLApp, messageId: string): void {
    void app.navigator.pushPage(<DetailPage messageId={messageId} />);
  },
};

/** What is stored of a message, for people who look into a fault. */
function DetailPage({ messageId }: { messageId: string }) {
  const text = useText();
  const { messages } = useCore();
  const [message, setMessage] = useState<MessageDBISAR>();
  useEffect(() => {
    messages.loadMessageDBFromDB(messageId).then(setMessage).catch(console.error);
  }, [messages, messageId]);
  const answer = message && answerTo(message);
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_chat.message_detail')} />}>
      {message ? (
        <KnSectionListView
          items={[
            { header: text('vl_chat.message_properties'), items: propertiesOf(message).map(row) },
            ...(answer
              ? [{ header: text('vl_chat.send_event_info'), items: answer.map(row) }]
              : []),
          ]}
        />
      ) : (
        <div className={styles.nothing}>
          <KnText.bodyMedium maxLines={1}>
            {text('vl_chat.message_detail_not_found')}
          </KnText.bodyMedium>
        </div>
      )}
    </KnScaffold>
  );
}

function row([title, value]: readonly [string, string]): ListViewItem {
  return { kind: 'label', title, subtitle: value || '-' };
}
