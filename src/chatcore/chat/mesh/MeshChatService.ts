import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { EncryptionService } from '../../../mesh/encryption/EncryptionService.ts';
import { MeshChatPluginService, nameFor, type Peer } from '../../../mesh/MeshChatPluginService.ts';
import type { ReceivedChat } from '../../../mesh/protocol/chatPayload.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { MeshRadio } from '../../../platform/MeshRadio.ts';
import { inBatches } from '../../../platform/threads/inBatches.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import { shortEncodedPubkey, UserDBISAR } from '../../account/UserDBISAR.ts';
import type { AppCallBacks } from '../../CoreCallBacks.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { believableTime } from '../../common/believableTime.ts';
import { put } from '../../common/database/recordType.ts';
import { ConnectStatus } from '../../common/network/ConnectStatus.ts';
import { plainName } from '../../common/plainName.ts';
import { ChatType, MessageDBISAR, MessageStatus, newMessage } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { MessageType } from '../messages/MessageType.ts';
import type { ChatPlace } from '../messages/messageWindow.ts';
import { type Notice, noticeContent } from '../messages/noticeContent.ts';
import {
  type OutgoingMessage,
  recordOutgoing,
  type SendOptions,
} from '../messages/outgoingMessage.ts';
import { GLOBAL } from './globalChat.ts';

/** In milliseconds. */
const GREETING_EVERY = 30_000;
const CHAT_MESSAGE = 4;

interface Parts {
  circle: OpenCircle;
  account: Account;
  messages: Messages;
  callBacks: AppCallBacks;
  radio: MeshRadio;
}

/** What people nearby write to each other, without a relay. Its own messages have the user's key as sender. */
export class MeshChatService {
  /** Whether the radio works. It comes back by itself. */
  readonly status = new ValueNotifier<ConnectStatus>(ConnectStatus.connecting);
  private readonly mesh: MeshChatPluginService;
  /** The people whose chats the user has opened in this stay. */
  private readonly opened = new Set<string>();
  private lastTimestamp = 0;
  /** In a crowd many texts come at once. */
  private readonly store = inBatches((texts: ReceivedChat[]) => this.storeAll(texts), {
    inTurn: true,
  });

  static async open(parts: Parts): Promise<MeshChatService> {
    const service = new MeshChatService(parts, await EncryptionService.create());
    // If the chat was cleared, the line comes back: it says that everybody nearby can read.
    await service.add(notice(GLOBAL, { kind: 'everybodyNearby' }, { groupId: GLOBAL }));
    return service;
  }

  private constructor(
    private readonly parts: Parts,
    keys: EncryptionService,
  ) {
    const { account, circle, radio } = parts;
    const peerID = peerIdOf(account.currentPubKey, circle.id);
    this.mesh = new MeshChatPluginService(radio, keys, peerID, () => this.nickname, {
      peerCallBack: (peer) => this.followName(peer),
      messageCallBack: (message) => circle.work.start('Storing a text', this.store(message)),
      deliveredCallBack: (messageId, isSent) => this.finish(messageId, isSent),
      newKeysCallBack: (peerId, keys) => this.hearNewKeys(peerId, keys),
    });
  }

  /** The id by which others know this phone. Another phone of the same person has another one. */
  get currentPeerID(): string {
    return this.mesh.peerID;
  }

  /** Returns the people who can be written to now. */
  getPeers(): Peer[] {
    return this.mesh.getPeers().map((peer) => ({ ...peer, nickname: nameOf(peer) }));
  }

  start(): void {
    const { account, circle, radio } = this.parts;
    const { mesh, status } = this;
    const { signal } = circle.work;
    const greet = () => mesh.greetSoon();
    const timer = setInterval(greet, GREETING_EVERY);
    signal.addEventListener('abort', () => {
      clearInterval(timer);
      mesh.stop();
      radio.stop();
    });
    account.whenMineChanges(['name'], greet);
    radio.onChange = (isOn) => {
      status.value = isOn ? ConnectStatus.open : ConnectStatus.closed;
    };
    radio.onMessage = (neighbour, bytes) => {
      if (!signal.aborted) circle.work.start('Reading a packet', mesh.receive(bytes, neighbour));
    };
    radio.onPeer = (peerId) => mesh.meet(peerId);
    radio.start(this.currentPeerID);
  }

  /** Call it before somebody's chat is shown: it may have to say that their keys are new. */
  async openChat(peerId: string): Promise<void> {
    const { account } = this.parts;
    this.opened.add(peerId);
    if (!account.getUserNotifier(peerId).value.hasNewMeshKeys) return;
    await this.tellNewKeys(peerId);
    await account.saveUserToDB(peerId, { hasNewMeshKeys: false });
  }

  /** Fails when the text does not fit into one packet. */
  async getSendMessageEvent(message: OutgoingMessage, place: ChatPlace): Promise<Event> {
    const { type, content } = message;
    if (type !== MessageType.text) throw new Error('People nearby take nothing but texts');
    if (!this.mesh.fits(content, { isPrivate: 'receiver' in place }))
      throw new Failure('LongMeshTextError', 'The text does not fit into one packet');
    const timestamp = await this.nextTimestamp(place);
    const tags = [['time', String(timestamp)]];
    const createdAt = Math.floor(timestamp / 1000);
    const draft = { kind: CHAT_MESSAGE, content, tags, createdAt };
    return Event.unsigned(draft, this.parts.account.currentPubKey);
  }

  /** `event` is the one that `getSendMessageEvent` has made of the message. */
  sendMessage(
    message: OutgoingMessage,
    place: ChatPlace,
    event: Event,
    options: SendOptions = {},
  ): Promise<OKEvent> {
    return this.parts.circle.work.track(this.send(message, place, event, options));
  }

  /**
   * Returns the time for a text, in milliseconds: after all that stands in the chat, so that an answer follows its question
   * though the clocks differ. No two texts of this phone have the same time, also after a restart: it is in their ids.
   */
  private async nextTimestamp(place: ChatPlace): Promise<number> {
    const [newest] = await this.parts.messages.loadMessagesFromDB({ ...place, limit: 1 });
    const newestTime = (newest?.createTime ?? 0) * 1000;
    const now = Date.now();
    const isAnswer = newest?.receiver === this.parts.account.currentPubKey;
    const earliest = isAnswer || newestTime > now ? newestTime + 1000 : now;
    this.lastTimestamp = Math.max(now, earliest, this.lastTimestamp + 1);
    return this.lastTimestamp;
  }

  /** Elsewhere a user without a name is known by their key. Strangers nearby must not learn who it is. */
  private get nickname(): string {
    const { name, pubKey } = this.parts.account.me;
    return name && name !== shortEncodedPubkey(pubKey) ? name : nameFor(this.currentPeerID);
  }

  private async send(
    message: OutgoingMessage,
    place: ChatPlace,
    event: Event,
    { alongside = () => [], onStored }: SendOptions,
  ): Promise<OKEvent> {
    const chatType = 'receiver' in place ? ChatType.meshPrivate : ChatType.meshChannel;
    const record = recordOutgoing(message, event, { ...place, chatType });
    await this.parts.circle.database.write(put(MessageDBISAR, record), ...alongside());
    this.tell(record);
    onStored?.();
    const text = { content: message.content, timestamp: Number(event.tags[0]?.[1]) };
    if ('receiver' in place) {
      const { receiver: recipientID } = place;
      const keys = await this.keepKeys(recipientID);
      await this.mesh.sendPrivateMessage({ ...text, id: event.id, recipientID, keys });
    } else await this.finish(event.id, await this.mesh.sendBroadcastMessage(text));
    return { eventId: event.id, status: true, message: '' };
  }

  private async finish(messageId: string, isSent: boolean): Promise<void> {
    const { callBacks, messages } = this.parts;
    const status = isSent ? MessageStatus.sent : MessageStatus.failed;
    const message = await messages.updateMessage(messageId, { status });
    if (message) callBacks.contacts.chatMessageUpdateCallBack(message, messageId);
  }

  private async storeAll(received: ReceivedChat[]): Promise<boolean[]> {
    const kept = received.filter((message) => this.isWanted(message));
    const names = new Map(kept.map(({ senderID, senderNickname }) => [senderID, senderNickname]));
    await Promise.all([...names].map(([id, nickname]) => this.keepName({ id, nickname })));
    await Promise.all([...names.keys()].map((id) => this.keepKeys(id)));
    return Promise.all(
      received.map(async (one) => this.isWanted(one) && this.add(this.recordOf(one))),
    );
  }

  /** Leaves out channels with names: one that is named like a person would take the place of that person's chat. */
  private isWanted({ channel, content, senderID }: ReceivedChat): boolean {
    return !channel && content !== '' && !this.parts.account.blockList.inBlockList(senderID);
  }

  /**
   * A private text may have waited. One to everybody has not: with the present time, no clock hides it among older ones.
   */
  private recordOf({ content, isPrivate, senderID, timestamp }: ReceivedChat): MessageDBISAR {
    const place = isPrivate
      ? { receiver: this.parts.account.currentPubKey, chatType: ChatType.meshPrivate }
      : { groupId: GLOBAL, chatType: ChatType.meshChannel };
    const writtenAt = believableTime(Math.floor(timestamp / 1000));
    return newMessage({
      messageId: `${senderID}-${timestamp}`,
      sender: senderID,
      kind: CHAT_MESSAGE,
      content,
      decryptContent: content,
      createTime: isPrivate ? writtenAt : currentUnixTimestampSeconds(),
      ...place,
    });
  }

  /** People with whom there is no chat yet get none by this: a stranger could fill the list with them. */
  private async hearNewKeys(peerId: string, keys: string): Promise<void> {
    const { account, circle, messages } = this.parts;
    const [known] = await circle.database.find(UserDBISAR, 'WHERE pubKey = ?', [peerId]);
    if (!known?.meshKeys || known.meshKeys === keys) return;
    const [last] = await messages.loadMessagesFromDB({ receiver: peerId, limit: 1 });
    if (last || this.opened.has(peerId)) return this.tellNewKeys(peerId);
    await account.saveUserToDB(peerId, { hasNewMeshKeys: true });
  }

  /** Tells in the chat that somebody has new keys: once, until one of the two writes again. */
  private async tellNewKeys(peerId: string): Promise<void> {
    const { account, messages } = this.parts;
    const [last] = await messages.loadMessagesFromDB({ receiver: peerId, limit: 1 });
    if (last?.type === MessageType.system) return;
    const createTime = Math.max(last?.createTime ?? 0, currentUnixTimestampSeconds());
    const place = { sender: peerId, receiver: account.currentPubKey, createTime };
    const told: Notice = { kind: 'newKeys', people: [peerId] };
    await this.add(notice(`${peerId}-keys-${Date.now()}`, told, place));
  }

  /** Returns somebody's newest keys, and stores them: after a restart they show whether it is still the same phone. */
  private async keepKeys(peerId: string): Promise<string | undefined> {
    const { account } = this.parts;
    const { meshKeys: known } = account.getUserNotifier(peerId).value;
    const meshKeys = this.mesh.keysOf(peerId);
    if (!meshKeys || meshKeys === known) return known;
    await account.saveUserToDB(peerId, { meshKeys });
    return meshKeys;
  }

  /** Renames people who are stored. Greetings of others store nobody: a stranger could have thousands of names. */
  private followName(peer: Peer): void {
    const { account, circle } = this.parts;
    const isStored = (account.userCache.get(peer.id)?.value.lastUpdatedTime ?? 0) > 0;
    if (isStored) circle.work.start('Keeping a name', this.keepName(peer));
  }

  private async keepName({ id, nickname }: Peer): Promise<void> {
    const { account } = this.parts;
    const name = nameOf({ id, nickname });
    const known = account.getUserNotifier(id).value;
    if (known.name === name && known.lastUpdatedTime) return;
    await account.saveUserToDB(id, { name, lastUpdatedTime: currentUnixTimestampSeconds() });
  }

  /** Returns whether the message is new. */
  private async add(message: MessageDBISAR): Promise<boolean> {
    const isNew = await this.parts.messages.addMessage(message);
    if (isNew) this.tell(message);
    return isNew;
  }

  private tell(message: MessageDBISAR): void {
    const { contacts, groups } = this.parts.callBacks;
    if (message.groupId) groups.groupMessageCallBack(message);
    else contacts.privateChatMessageCallBack(message);
  }
}

/** Returns the name that is shown and stored. */
function nameOf({ id, nickname }: Peer): string {
  return plainName(nickname) || nameFor(id);
}

/** Returns an id that does not tell whose phone it is: it is made from the circle's id, which only this device knows. */
function peerIdOf(pubKey: string, circleId: string): string {
  return bytesToHex(sha256(utf8ToBytes(pubKey + circleId))).slice(0, 8);
}

/** Returns a line of the app itself. */
function notice(messageId: string, told: Notice, place: Partial<MessageDBISAR>): MessageDBISAR {
  const content = noticeContent.write(told);
  return newMessage({
    messageId,
    type: MessageType.system,
    content,
    decryptContent: content,
    createTime: currentUnixTimestampSeconds(),
    chatType: place.groupId ? ChatType.meshChannel : ChatType.meshPrivate,
    read: true,
    ...place,
  });
}
