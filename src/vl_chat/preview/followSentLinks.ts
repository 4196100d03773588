import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { type MessageDBISAR, MessageStatus } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { VLClient } from '../../vl_common/VLApp.ts';

/**
 * Looks up the links that the user has sent, each once. Those of others are left alone: their server would learn who
 * reads them.
 */
export function followSentLinks(client: VLClient): void {
  const { hub, login } = client;
  const underWay = new Set<string>();

  async function look({ messageId, decryptContent }: MessageDBISAR, core: ChatCoreManager) {
    underWay.add(messageId);
    try {
      const { lookUp } = await import('./lookUp.ts');
      const preview = await lookUp(decryptContent, client, core);
      core.circle.work.signal.throwIfAborted(); // what was found is not complete when the user leaves
      const previewData = JSON.stringify(preview);
      const message = await core.messages.updateMessage(messageId, { previewData });
      if (message) hub.tell('didChatMessageUpdateCallBack', message, messageId);
    } finally {
      underWay.delete(messageId);
    }
  }

  const follow = (message: MessageDBISAR) => {
    const { core } = login.state.value;
    const { decryptContent, messageId, previewData, sender, status, type } = message;
    const isSentText = type === MessageType.text && status === MessageStatus.sent;
    const isKnown = previewData !== undefined || underWay.has(messageId);
    if (!core || !isSentText || isKnown || sender !== core.account.currentPubKey) return;
    if (/https?:\/\//i.test(decryptContent))
      core.circle.work.start('Looking up a link', look(message, core));
  };
  hub.addObserver({ didReceiveMessageCallback: follow, didChatMessageUpdateCallBack: follow });
}
