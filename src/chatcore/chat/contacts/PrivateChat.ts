import { Nip17 } from '../../../nostr/codecs/chats/Nip17.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { trace } from '../../../nostr/trace.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { RelayKind } from '../../common/network/RelayKind.ts';
import { fromPrivateMessage } from '../messages/fromPrivateMessage.ts';
import { ChatType, type MessageDBISAR } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { getContent, getSubContent } from '../messages/messageContent.ts';
import { type Outgoing, storeOutgoing } from '../messages/OutgoingRecord.ts';
import {
  type HeldMessage,
  type OutgoingMessage,
  recordHeld,
  recordOutgoing,
  type SendOptions,
} from '../messages/outgoingMessage.ts';
import { UnsentMessages, type Way } from '../messages/UnsentMessages.ts';
import { WritingTimes } from '../messages/WritingTimes.ts';
import { Strangers } from './Strangers.ts';

/** Each function is called once the message is in the database. */
export interface PrivateChatCallBacks {
  /** A message has come, or is being sent. */
  privateChatMessageCallBack(message: MessageDBISAR): void;
  /** `replacedId` is the id that the message had before. Mostly it is the same. */
  chatMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void;
}

export interface PrivateMessage extends OutgoingMessage {
  receiver: string;
  /** In seconds: how long from now the message lasts. */
  lifetime?: number;
}

/** Messages between two people, without a group. */
export class PrivateChat {
  readonly unsent: UnsentMessages;
  private readonly strangers: Strangers;
  private readonly times: WritingTimes;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly messages: Messages,
    private readonly callBacks: PrivateChatCallBacks,
  ) {
    this.strangers = new Strangers(circle, account);
    this.times = new WritingTimes(messages);
    const way: Way = {
      chatType: ChatType.private,
      isOpen: () => circle.connect.relays([RelayKind.circleRelay]).length > 0,
      readersOf: ({ receiver }) => [receiver],
      prepare: async () => {},
      deliver: (outgoing) => this.deliver(outgoing),
    };
    this.unsent = new UnsentMessages(circle, messages, way, {
      added: (message) => callBacks.privateChatMessageCallBack(message),
      changed: (message, replacedId) => callBacks.chatMessageUpdateCallBack(message, replacedId),
    });
  }

  async getSendMessageEvent(message: PrivateMessage): Promise<Event> {
    const { receiver, type, content, contentOverride, replyId, encryptedFile, lifetime } = message;
    const createdAt = message.createdAt ?? (await this.nextTime(receiver));
    return Nip17.encodeInnerEvent(
      {
        receiver,
        content: getContent(type, content, contentOverride),
        subContent: getSubContent(type, content),
        replyId,
        encryptedFile,
        createdAt,
        expiration: lifetime && currentUnixTimestampSeconds() + lifetime,
      },
      this.circle.signer,
    );
  }

  /** `event` is the one that `getSendMessageEvent` has made of the message. */
  sendPrivateMessage(
    message: PrivateMessage,
    event: Event,
    options?: SendOptions,
  ): Promise<OKEvent> {
    const { receiver } = message;
    this.circle.work.start('Answering somebody', this.strangers.answered([receiver]));
    const place = { receiver, chatType: ChatType.private };
    return this.unsent.send(recordOutgoing(message, event, place), options);
  }

  /** Returns the time for the user's next message there: see `WritingTimes`. */
  nextTime(receiver: string): Promise<number> {
    return this.times.next({ receiver });
  }

  /** Stores a message whose file is still on its way: see `UnsentMessages.hold`. */
  holdMessage(receiver: string, message: HeldMessage, options?: SendOptions): Promise<void> {
    const place = { receiver, chatType: ChatType.private, sender: this.circle.signer.publicKey };
    return this.unsent.hold(recordHeld(message, place), options);
  }

  /** Takes a message from somebody else, or one that the user has written elsewhere. */
  async handlePrivateMessage(event: Event): Promise<void> {
    if (Nip40.expired(event)) return trace('dropped', event, 'its time is over');
    const message = await fromPrivateMessage(event, this.circle.signer);
    if (!message || message.groupId) return;
    const people = [message.sender, message.receiver];
    if (!people.includes(this.circle.signer.publicKey))
      return trace('dropped', event, 'it is for somebody else');
    await this.strangers.wrote(message.sender, people);
    await this.account.getUserInfos(people); // asks for the names that are missing
    if (!(await this.messages.addMessage(message))) return;
    this.callBacks.privateChatMessageCallBack(message);
  }

  private async deliver(outgoing: Outgoing): Promise<Omit<OKEvent, 'eventId'>> {
    const { circle } = this;
    const { delivery } = this.account;
    const { plaintEvent, receiver } = outgoing.record;
    await storeOutgoing(outgoing, circle.database);
    const event = Event.fromJson(JSON.parse(plaintEvent));
    const result = await delivery.deliver(event, receiver);
    const ownCopy = () => delivery.deliver(event, circle.signer.publicKey);
    if (result.status) circle.work.start('Keeping a copy for other devices', ownCopy());
    return result;
  }
}
