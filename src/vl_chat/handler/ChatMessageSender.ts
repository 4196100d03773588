import { deletionOf } from '../../chatcore/chat/messages/Messages.ts';
import { MessageType, stringtoMessageType } from '../../chatcore/chat/messages/MessageType.ts';
import {
  encryptedFileOf,
  type OutgoingMessage,
} from '../../chatcore/chat/messages/outgoingMessage.ts';
import { Event } from '../../nostr/Event.ts';
import { failureOf } from '../../nostr/failureOf.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { type UIMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { nameMentions } from '../../vl_common/utils/nameMentions.ts';
import { readableText } from '../message/contentOf.ts';
import type { ChatParts } from './ChatParts.ts';
import { ChatStrategyFactory } from './ChatStrategyFactory.ts';

const LONGEST_TEXT = 30_000;
/** An answer that comes sooner needs no sign of waiting. */
const UNNOTICED = 500;

/** Sends what the user writes in one conversation. Its bubble is there before anything else happens. */
export class ChatMessageSender {
  private readonly inTurn = oneAfterTheOther();

  constructor(private readonly chat: ChatParts) {}

  /** False when nothing was sent or stored: the text is still the user's. `alongside` is stored with it. */
  async sendTextMessage(text: string, alongside?: () => Write[]): Promise<boolean> {
    const { replyHandler, app, core } = this.chat;
    // A link to a person is longer than their name.
    if (nameMentions(text, core.account).text.length > LONGEST_TEXT) {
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

  /** As a new message at the end, which takes the place of the failed one. */
  async resendMessage(failed: UIMessage): Promise<void> {
    const { core, dataController } = this.chat;
    const stored = await core.messages.loadMessageDBFromDB(failed.remoteId ?? '');
    // Somebody may have tapped twice.
    if (!stored || !dataController.getMessage(failed.id)) return;
    dataController.removeMessage(failed.id);
    const type = stringtoMessageType(stored.type);
    const { content, decryptContent, messageId, plaintEvent, replyId } = stored;
    const text = type === MessageType.text ? content : decryptContent;
    const alongside = () => [deletionOf([messageId])];
    const isSent = plaintEvent
      ? await this.send(
          { ...failed, ...this.newMessage(), reactions: undefined },
          { type, content: text, replyId, encryptedFile: encryptedFileOf(stored) },
          alongside,
        )
      : await this.hold({ type, content: text }, alongside);
    if (isSent) core.messages.tellDeletion([stored]);
    else dataController.addMessage(failed);
  }

  /** For a message whose file has not come to a server, and is still here. */
  private async hold(
    message: Pick<OutgoingMessage, 'type' | 'content'>,
    alongside: () => Write[],
  ): Promise<boolean> {
    const { core, session } = this.chat;
    const strategy = ChatStrategyFactory.getStrategy(session, core);
    try {
      const createdAt = await strategy.nextTime();
      await strategy.holdMessage({ ...message, createdAt }, { alongside });
      return true;
    } catch (error) {
      this.chat.showFailure(error);
      return false;
    }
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
    try {
      // A signer may answer the second question first.
      await this.inTurn(() => this.store(message.id, outgoing, alongside));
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
      };
      sending().catch(reject).finally(leave);
    });
  }

  private showWaiting(id: string): void {
    const { dataController } = this.chat;
    if (dataController.getMessage(id)?.status === undefined)
      dataController.updateMessage(id, { status: UIMessageStatus.sending });
  }
}
