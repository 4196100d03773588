import { Nip17 } from '../../../nostr/codecs/chats/Nip17.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { trace } from '../../../nostr/trace.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { put } from '../../common/database/recordType.ts';
import { fromPrivateMessage } from '../messages/fromPrivateMessage.ts';
import { ChatType, MessageDBISAR, MessageStatus } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { getContent, getSubContent } from '../messages/messageContent.ts';
import {
  type OutgoingMessage,
  recordOutgoing,
  type SendOptions,
} from '../messages/outgoingMessage.ts';
import { PrivateDelivery } from './PrivateDelivery.ts';

/** Whatever it speaks of can already be read from the database. */
export interface PrivateChatCallBacks {
  /** A message has come, or is being sent. */
  privateChatMessageCallBack(message: MessageDBISAR): void;
  /** `replacedId` is its own id, unless it had another one before. */
  chatMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void;
}

export interface PrivateMessage extends OutgoingMessage {
  receiver: string;
  /** In seconds: how long from now the message lasts. */
  lifetime?: number;
}

/** Messages between two people, without a group. */
export class PrivateChat {
  private readonly delivery: PrivateDelivery;

  constructor(
    private readonly circle: OpenCircle,
    account: Account,
    private readonly messages: Messages,
    private readonly callBacks: PrivateChatCallBacks,
  ) {
    this.delivery = new PrivateDelivery(circle, account);
  }

  getSendMessageEvent(message: PrivateMessage): Promise<Event> {
    const { receiver, type, content, contentOverride, replyId, encryptedFile, lifetime } = message;
    return Nip17.encodeInnerEvent(
      {
        receiver,
        content: getContent(type, content, contentOverride),
        subContent: getSubContent(type, content),
        replyId,
        encryptedFile,
        expiration: lifetime && currentUnixTimestampSeconds() + lifetime,
      },
      this.circle.signer,
    );
  }

  /** `event` is the one that `getSendMessageEvent` has made of the message. */
  sendPrivateMessage(
    message: PrivateMessage,
    event: Event,
    options: SendOptions = {},
  ): Promise<OKEvent> {
    return this.messages.trackSending(event.id, () => this.send(message, event, options));
  }

  /** Also for one that the user has written elsewhere. One to several people belongs to no chat of two. */
  async handlePrivateMessage(event: Event): Promise<void> {
    if (Nip40.expired(event)) return trace('dropped', event, 'its time is over');
    const message = await fromPrivateMessage(event, this.circle.signer);
    if (!message || message.groupId || !(await this.messages.addMessage(message))) return;
    this.callBacks.privateChatMessageCallBack(message);
  }

  private async send(
    message: PrivateMessage,
    event: Event,
    { isLocal = false, replaceMessageId, alongside = () => [] }: SendOptions,
  ): Promise<OKEvent> {
    const answer = (status: boolean, text = '') => ({ eventId: event.id, status, message: text });
    const { receiver } = message;
    const record = recordOutgoing(message, event, { receiver, chatType: ChatType.private });
    if (replaceMessageId) {
      // It keeps its place in the chat.
      const { createTime: _, ...changes } = record;
      const replacing = await this.messages.updateMessage(replaceMessageId, changes);
      if (!replacing) return answer(false, 'The message to be replaced was not found');
      this.callBacks.chatMessageUpdateCallBack(replacing, replaceMessageId);
    } else {
      await this.circle.database.write(put(MessageDBISAR, record), ...alongside());
      this.callBacks.privateChatMessageCallBack(record);
    }
    if (isLocal) return answer(true);

    const result = await this.delivery.deliver(event, receiver);
    const status = result.status ? MessageStatus.sent : MessageStatus.failed;
    const sent = await this.messages.updateMessage(event.id, { status });
    if (sent) this.tellUpdate(sent);
    const ownCopy = () => this.delivery.deliver(event, this.circle.signer.publicKey);
    if (result.status) this.circle.work.start('Keeping a copy for other devices', ownCopy());
    return answer(result.status, result.message);
  }

  private tellUpdate(message: MessageDBISAR): void {
    this.callBacks.chatMessageUpdateCallBack(message, message.messageId);
  }
}
