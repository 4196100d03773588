import { MessageStatus } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType, stringtoMessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { OutgoingMessage } from '../../chatcore/chat/messages/outgoingMessage.ts';
import { isOnRelay } from '../../chatcore/common/network/askRelays.ts';
import { Event } from '../../nostr/Event.ts';
import { failureOf } from '../../nostr/failureOf.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { type UIMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { readableText } from '../message/contentOf.ts';
import type { ChatParts } from './ChatParts.ts';
import { ChatStrategyFactory } from './ChatStrategyFactory.ts';

const LONGEST_TEXT = 30_000;
/** An answer that comes sooner needs no sign of waiting. */
const UNNOTICED = 500;

/** Sends what the user writes in one conversation. Its bubble is there before anything else happens. */
export class ChatMessageSender {
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(private readonly chat: ChatParts) {}

  /** False when nothing was sent or stored: the text is still the user's. `alongside` is stored with it. */
  async sendTextMessage(text: string, alongside?: () => Write[]): Promise<boolean> {
    const { replyHandler, app } = this.chat;
    if (text.length > LONGEST_TEXT) {
      CommonToast.show(app.overlays, app.localized.text('vl_chat.chat_input_length_over_hint'));
      return false;
    }
    const repliedMessage = replyHandler.repliedMessage.value;
    const replyId = repliedMessage?.remoteId;
    replyHandler.updateReplyMessage(undefined);
    const shown = { type: 'text', text: readableText(text) } as const;
    const isSent = await this.send(
      { ...this.newMessage(), ...shown, repliedMessage, repliedMessageId: replyId },
      { type: MessageType.text, content: text, replyId },
      alongside,
    );
    if (!isSent && !replyHandler.repliedMessage.value)
      replyHandler.updateReplyMessage(repliedMessage);
    return isSent;
  }

  /** As a new message: the failed one stays. Unless the relay has it after all. */
  async resendMessage(message: UIMessage): Promise<void> {
    const stored = await this.chat.core.messages.loadMessageDBFromDB(message.remoteId ?? '');
    if (!stored || (await this.hasArrived(stored.messageId, stored.groupEventId))) return;
    const type = stringtoMessageType(stored.type);
    const { content, decryptContent, replyId } = stored;
    await this.send(
      { ...message, ...this.newMessage(), reactions: undefined },
      { type, content: type === MessageType.text ? content : decryptContent, replyId },
    );
  }

  private newMessage() {
    return {
      id: crypto.randomUUID(),
      remoteId: undefined,
      status: undefined,
      author: this.chat.author,
      createdAt: Date.now(),
      isMe: true,
      roomId: this.chat.session.chatId,
    };
  }

  private async send(
    message: UIMessage,
    outgoing: OutgoingMessage,
    alongside?: () => Write[],
  ): Promise<boolean> {
    const { dataController } = this.chat;
    if (dataController.loaded.value.hasMoreNewMessage)
      await dataController.insertFirstPageMessages();
    dataController.addMessage(message);
    setTimeout(() => this.showWaiting(message.id), UNNOTICED);
    // A signer may answer the second question first.
    const turn = this.lastTurn.then(() => this.store(message.id, outgoing, alongside));
    this.lastTurn = turn.catch(() => {});
    try {
      await turn;
      return true;
    } catch (error) {
      dataController.removeMessage(message.id);
      this.chat.showFailure(error);
      return false;
    }
  }

  private async store(
    id: string,
    outgoing: OutgoingMessage,
    alongside?: () => Write[],
  ): Promise<void> {
    const { core, dataController, session } = this.chat;
    const strategy = ChatStrategyFactory.getStrategy(session, core);
    const event = await strategy.getSendMessageEvent(outgoing);
    dataController.updateMessage(id, {
      remoteId: event.id,
      createdAt: event.createdAt * 1000,
      sourceKey: JSON.stringify(Event.toJson(event)),
    });
    const options = { isLocal: this.chat.isSelfChat, alongside };
    await this.untilStored(event.id, () => strategy.doSendMessageAction(outgoing, event, options));
  }

  /** The relay may take its time afterwards. Fails when the message is nowhere. */
  private untilStored(messageId: string, sendAction: () => Promise<OKEvent>): Promise<void> {
    const { hub } = this.chat.app.client;
    return new Promise((resolve, reject) => {
      const leave = hub.addObserver({
        didReceiveMessageCallback: (message) => message.messageId === messageId && resolve(),
      });
      const sending = async () => {
        const answer = await sendAction();
        reject(failureOf(answer)); // too late for one that is stored
        await this.finish(answer);
      };
      sending().catch(reject).finally(leave);
    });
  }

  /** The core shows what became of it. Notes to oneself go nowhere. */
  private async finish({ eventId, status, message }: OKEvent): Promise<void> {
    const sendOkEvent = JSON.stringify(['OK', eventId, status, message]);
    if (this.chat.isSelfChat) await this.markAsSent(eventId);
    else await this.chat.core.messages.updateMessage(eventId, { sendOkEvent });
  }

  private showWaiting(id: string): void {
    const { dataController } = this.chat;
    if (dataController.getMessage(id)?.status === undefined)
      dataController.updateMessage(id, { status: UIMessageStatus.sending });
  }

  /** When no answer came, the relay may have the message all the same. */
  private async hasArrived(messageId: string, groupEventId: string | undefined): Promise<boolean> {
    const { connect, relay } = this.chat.core.circle;
    if (!groupEventId || !(await isOnRelay(connect, groupEventId, relay))) return false;
    await this.markAsSent(messageId);
    return true;
  }

  private async markAsSent(messageId: string): Promise<void> {
    const { app, core } = this.chat;
    const sent = await core.messages.updateMessage(messageId, { status: MessageStatus.sent });
    if (sent) app.client.hub.tell('didChatMessageUpdateCallBack', sent, messageId);
  }
}
