import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { beginningOf } from '../../vl_chat_ui/message/beginningOf.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { nameMentions } from '../../vl_common/utils/nameMentions.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { describeNotice } from '../../vl_common/widgets/describeNotice.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { sessionMessageText } from '../message/messagePreviewText.ts';
import styles from './HeardMessage.module.css';

/** Has a screen reader say what comes into the open chat. */
export function HeardMessage({ chat }: { chat: ChatGeneralHandler }) {
  const text = useText();
  const { app, core, dataController } = chat;
  const { account } = core;
  const [latest, setLatest] = useState<MessageDBISAR>();

  useEffect(
    () =>
      app.client.hub.addObserver({
        didReceiveMessageCallback(message) {
          const isNotice = message.type === MessageType.system;
          const isNew = isNotice || message.sender !== account.currentPubKey;
          if (isNew && dataController.isInCurrentSession(message)) setLatest(message);
        },
      }),
    [app, account, dataController],
  );

  function describe(message: MessageDBISAR): string {
    const { decryptContent, sender, type } = message;
    if (type === MessageType.system) return describeNotice(decryptContent, text, account);
    const name = getUserShowName(account.getUserNotifier(sender).value);
    const words = nameMentions(beginningOf(sessionMessageText(message, text)), account).text;
    return text('vl_common.colon', { first: name, second: words });
  }

  return createPortal(
    <div role="log" className={styles.heard}>
      {latest && <span key={latest.messageId} role="img" aria-label={describe(latest)} />}
    </div>,
    document.body,
  );
}
