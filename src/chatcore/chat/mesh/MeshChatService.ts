import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { MeshChatPluginService } from '../../../mesh/MeshChatPluginService.ts';
import type { ChatPayload } from '../../../mesh/protocol/chatPayload.ts';
import { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import type { MeshRadio } from '../../../platform/MeshRadio.ts';
import type { Account } from '../../account/Account.ts';
import type { AppCallBacks } from '../../CoreCallBacks.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { put } from '../../common/database/recordType.ts';
import { believableTime } from '../messages/believableTime.ts';
import { ChatType, MessageDBISAR, MessageStatus, newMessage } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { MessageType } from '../messages/MessageType.ts';
import {
  type OutgoingMessage,
  recordOutgoing,
  type SendOptions,
} from '../messages/outgoingMessage.ts';
import { GLOBAL } from './globalChat.ts';

const GREETING_EVERY = 30_000;
const CHAT_MESSAGE = 4;

/** Either goes to a channel, or to one person. */
export interface MeshMessage extends OutgoingMessage {
  groupId?: string;
  receiver?: string;
}

/** What people nearby write to each other, without a relay. Its own messages have the user's key as sender. */
export class MeshChatService {
  /** How others see this phone. */
  readonly currentPeerID: string;
  private readonly mesh: MeshChatPluginService;
  private lastTime = 0;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly messages: Messages,
    private readonly callBacks: AppCallBacks,
    private readonly radio: MeshRadio,
  ) {
    this.currentPeerID = bytesToHex(sha256(hexToBytes(account.currentPubKey))).slice(0, 8);
    this.mesh = new MeshChatPluginService(radio, this.currentPeerID, () => account.me.name, {
      peerCallBack: (peerId, nickname) => this.showName(peerId, nickname),
      messageCallBack: (message) => this.store(message),
      newKeysCallBack: (peerId) => this.tellNewKeys(peerId),
    });
  }

  /** Who can be written to now, by their ids. */
  get near(): ReadonlySet<string> {
    return this.radio.near;
  }

  /** Answers whether the radio is on. */
  async start(): Promise<boolean> {
    const { circle, mesh, radio } = this;
    const { signal } = circle.work;
    const greet = () => circle.work.start('Greeting people nearby', mesh.greet());
    const timer = setInterval(greet, GREETING_EVERY);
    signal.addEventListener('abort', () => {
      clearInterval(timer);
      radio.stop().catch(console.error);
    });
    radio.onMessage = (_, bytes) => circle.work.start('Reading a packet', mesh.receive(bytes));
    radio.onPeer = greet;
    this.account.whenMineChanges(['name'], greet);
    const text = 'Everybody near you reads what you write here.';
    await this.add(notice(GLOBAL, text, { groupId: GLOBAL, chatType: ChatType.meshChannel }));
    return radio.start(this.currentPeerID).then(
      () => true,
      () => false,
    );
  }

  /** Fails when it does not fit into one packet. */
  getSendMessageEvent(message: MeshMessage): Event {
    const { type, content } = message;
    if (type !== MessageType.text || !this.mesh.fits(content, addressOf(message)))
      throw new Error('This is too long for Bluetooth.');
    // Two equal texts in one second are two messages.
    const tags = [['time', String(Date.now())]];
    return Event.unsigned({ kind: CHAT_MESSAGE, content, tags }, this.account.currentPubKey);
  }

  /** In seconds. No two messages of the user have the same one. */
  nextTime(): number {
    this.lastTime = Math.max(Math.floor(Date.now() / 1000), this.lastTime + 1);
    return this.lastTime;
  }

  /** `event` is the one that `getSendMessageEvent` has made of the message. */
  sendMessage(message: MeshMessage, event: Event, options: SendOptions = {}): Promise<OKEvent> {
    return this.circle.work.track(this.send(message, event, options));
  }

  private async send(
    message: MeshMessage,
    event: Event,
    { alongside = () => [] }: SendOptions,
  ): Promise<OKEvent> {
    const { groupId = '', receiver = '', content } = message;
    const chatType = groupId ? ChatType.meshChannel : ChatType.meshPrivate;
    const record = recordOutgoing(message, event, { groupId, receiver, chatType });
    await this.circle.database.write(put(MessageDBISAR, record), ...alongside());
    this.tell(record);
    const time = Number(event.tags[0]?.[1]);
    const isSent = await this.mesh.sendMessage(content, addressOf(message), time);
    const status = isSent ? MessageStatus.sent : MessageStatus.failed;
    const sent = await this.messages.updateMessage(event.id, { status });
    if (sent) this.callBacks.contacts.chatMessageUpdateCallBack(sent, event.id);
    return { eventId: event.id, status: isSent, message: isSent ? '' : 'Nobody is near' };
  }

  private async store(message: ChatPayload): Promise<void> {
    const { channel = GLOBAL, content, isPrivate, senderID, timestamp } = message;
    await this.showName(senderID, message.senderNickname);
    const place = isPrivate
      ? { receiver: this.account.currentPubKey, chatType: ChatType.meshPrivate }
      : { groupId: channel, chatType: ChatType.meshChannel };
    await this.add(
      newMessage({
        messageId: `${senderID}-${timestamp}`,
        sender: senderID,
        kind: CHAT_MESSAGE,
        content,
        decryptContent: content,
        createTime: believableTime(Math.floor(timestamp / 1000)),
        ...place,
      }),
    );
  }

  /** Where nobody has written yet, nobody wants to know. */
  private async tellNewKeys(peerId: string): Promise<void> {
    const [last] = await this.messages.loadMessagesFromDB({ receiver: peerId, limit: 1 });
    if (!last) return;
    const text = 'They have started anew, or somebody else has taken their name.';
    const place = { sender: peerId, receiver: this.account.currentPubKey };
    const id = `${peerId}-keys-${Date.now()}`;
    await this.add(notice(id, text, { ...place, chatType: ChatType.meshPrivate }));
  }

  private async showName(peerId: string, name: string): Promise<void> {
    if (name && this.account.getUserNotifier(peerId).value.name !== name)
      await this.account.saveUserToDB(peerId, { name });
  }

  private async add(message: MessageDBISAR): Promise<void> {
    if (await this.messages.addMessage(message)) this.tell(message);
  }

  private tell(message: MessageDBISAR): void {
    if (message.groupId) this.callBacks.groups.groupMessageCallBack(message);
    else this.callBacks.contacts.privateChatMessageCallBack(message);
  }
}

function addressOf({ groupId, receiver }: MeshMessage) {
  return { recipientID: receiver, channel: groupId === GLOBAL ? undefined : groupId };
}

/** A line that nobody has written. */
function notice(messageId: string, text: string, place: Partial<MessageDBISAR>): MessageDBISAR {
  return newMessage({
    messageId,
    type: MessageType.system,
    content: text,
    decryptContent: text,
    createTime: Math.floor(Date.now() / 1000),
    read: true,
    ...place,
  });
}
