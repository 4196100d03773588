import { type MessageDBISAR, newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { deletionOf } from '../../chatcore/chat/messages/Messages.ts';
import { MessageType, stringtoMessageType } from '../../chatcore/chat/messages/MessageType.ts';
import {
  encryptedFileOf,
  type OutgoingMessage,
} from '../../chatcore/chat/messages/outgoingMessage.ts';
import { Event } from '../../nostr/Event.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { type UIMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { nameMentions } from '../../vl_common/utils/nameMentions.ts';
import { contentOf } from '../message/contentOf.ts';
import type { ChatParts } from './ChatParts.ts';
import type { Alongside } from './HeldMessages.ts';
import { sendMessage } from './sendMessage.ts';

const LONGEST_TEXT = 30_000;
/** In milliseconds. When the answer comes sooner, the bubble shows no sign of waiting. */
const UNNOTICED = 500;

/** Sends messages of all kinds into one conversation. */
export class ChatMessageSender {
  private readonly inTurn = oneAfterTheOther();

  constructor(private readonly chat: ChatParts) {}

  /** Returns false when the text was neither sent nor stored. */
  async sendTextMessage(text: string, alongside?: Alongside): Promise<boolean> {
    const { replyHandler, app, core } = this.chat;
    // A link to a person is longer than their name.
    if (nameMentions(text, core.account).text.length > LONGEST_TEXT) {
      CommonToast.show(app.overlays, app.localized.text('vl_chat.chat_input_length_over_hint'));
      return false;
    }
    const answered = replyHandler.repliedMessage.value;
    replyHandler.updateReplyMessage(undefined);
    const message = { type: MessageType.text, content: text };
    const isSent = await this.sendMessage(message, { answered, alongside });
    if (!isSent && !replyHandler.repliedMessage.value) replyHandler.updateReplyMessage(answered);
    return isSent;
  }

  /** Shows a message of any kind at once, then sends it. Returns false when it was not stored: people read why. */
  sendMessage(
    { type, content }: Pick<OutgoingMessage, 'type' | 'content'>,
    { answered, alongside }: { answered?: UIMessage; alongside?: Alongside } = {},
  ): Promise<boolean> {
    const replyId = answered?.remoteId;
    const shown = {
      ...this.newBubble(),
      ...contentOf(newMessage({ messageId: '', type, decryptContent: content })),
      repliedMessage: answered,
      repliedMessageId: replyId,
    };
    return this.send(shown, { type, content, replyId }, alongside);
  }

  /**
   * Sends a failed message again. It moves to the end of the conversation. With a file go all others that no server has
   * taken: of ten photos nobody wants to tap each.
   */
  async resendMessage(failed: UIMessage): Promise<void> {
    const stored = await this.load(failed);
    if (stored?.plaintEvent) return this.resend(failed, stored);
    const { messages } = this.chat.dataController.loaded.value;
    for (const message of messages.toReversed()) {
      if (message.status !== UIMessageStatus.error) continue;
      const held = await this.load(message);
      if (held && !held.plaintEvent) await this.resend(message, held);
    }
  }

  private load({ remoteId = '' }: UIMessage): Promise<MessageDBISAR | undefined> {
    return this.chat.core.messages.loadMessageDBFromDB(remoteId);
  }

  private async resend(failed: UIMessage, stored: MessageDBISAR): Promise<void> {
    const { core, dataController } = this.chat;
    if (!dataController.getMessage(failed.id)) return; // somebody may have tapped twice
    dataController.removeMessage(failed.id);
    const type = stringtoMessageType(stored.type);
    const { content, decryptContent, messageId, plaintEvent, replyId } = stored;
    const text = type === MessageType.text ? content : decryptContent;
    const alongside = () => [deletionOf([messageId])];
    const isSent = plaintEvent
      ? await this.send(
          { ...failed, ...this.newBubble(), reactions: undefined },
          { type, content: text, replyId, encryptedFile: encryptedFileOf(stored) },
          alongside,
        )
      : await this.holdAgain(decryptContent, alongside);
    if (isSent) core.messages.tellDeletion([stored]);
    else dataController.addMessage(failed);
  }

  private async holdAgain(content: string, alongside: Alongside): Promise<boolean> {
    try {
      const { held } = this.chat;
      await held.hold({ content, createdAt: await held.nextTime() }, alongside);
      return true;
    } catch (error) {
      this.chat.showFailure(error);
      return false;
    }
  }

  private newBubble() {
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
    alongside?: Alongside,
  ): Promise<boolean> {
    const { dataController } = this.chat;
    if (dataController.loaded.value.hasMoreNewMessage)
      await dataController.insertFirstPageMessages();
    dataController.addMessage(message);
    setTimeout(() => this.showWaiting(message.id), UNNOTICED);
    try {
      // In turn: a signer may answer the second request first.
      await this.inTurn(() => this.store(message.id, outgoing, alongside));
      return true;
    } catch (error) {
      dataController.removeMessage(message.id);
      this.chat.showFailure(error);
      return false;
    }
  }

  private store(id: string, outgoing: OutgoingMessage, alongside?: Alongside): Promise<void> {
    const { core, dataController, session } = this.chat;
    const onSigned = (event: Event) =>
      dataController.updateMessage(id, {
        remoteId: event.id,
        createdAt: event.createdAt * 1000,
        sourceKey: JSON.stringify(Event.toJson(event)),
      });
    return sendMessage(outgoing, session, core, { alongside, onSigned });
  }

  private showWaiting(id: string): void {
    const { dataController } = this.chat;
    if (dataController.getMessage(id)?.status === undefined)
      dataController.updateMessage(id, { status: UIMessageStatus.sending });
  }
}
