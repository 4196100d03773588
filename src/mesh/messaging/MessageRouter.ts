import { FairShare } from '../../platform/FairShare.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import type { EncryptionService } from '../encryption/EncryptionService.ts';
import {
  BinaryProtocol,
  chatTypes,
  EVERYBODY,
  type MeshChatPacket,
  PacketType,
} from '../protocol/BinaryProtocol.ts';
import {
  parseCompatiblePayload,
  type ReceivedChat,
  safeBytesToString,
} from '../protocol/chatPayload.ts';
import { MessagePadding } from '../utils/MessagePadding.ts';

interface RouterCallBacks {
  /** Whether the phone can be reached now. */
  isNear(peerId: string): boolean;
  onAnnounce(peerId: string, nickname: string): void;
  /**
   * The phone has told its keys. They are stored, and replace those that it had before. `areNew` is true for the first
   * keys, too.
   */
  onKeyExchange(peerId: string, areNew: boolean, isQuestion: boolean): Promise<void>;
  onMessageReceived(message: ReceivedChat): void;
}

/**
 * Any other id is refused. Capitals and zero characters get lost when it is stored, so it could become somebody else's.
 */
const PEER_ID = /^[\da-f]{8}$/;
/** How many packets are remembered, to drop those that come again. They do so soon. */
const MOST_REMEMBERED = 5000;
/** In a minute, from one phone nearby. Nobody types so much, but some phones pass on what others write. */
const MOST_TEXTS = 100;

/**
 * Reads the packets that come. Anybody nearby can send anything: packets that are damaged, forged or for others are
 * dropped.
 */
export class MessageRouter {
  private processedMessageIDs = new Set<string>();
  private olderMessageIDs = new Set<string>();
  private readonly textsToAll = new FairShare(MOST_TEXTS);
  private readonly inTurn = oneAfterTheOther();

  constructor(
    private readonly keys: EncryptionService,
    private readonly peerID: string,
    private readonly callBacks: RouterCallBacks,
  ) {}

  /**
   * `neighbour` is the phone that has brought the packet. Packets are read one after the other: a message may need the keys
   * that came just before it.
   */
  receive(bytes: Uint8Array, neighbour: string): Promise<void> {
    return this.inTurn(() => this.routeMessage(bytes, neighbour));
  }

  private async routeMessage(bytes: Uint8Array, neighbour: string): Promise<void> {
    const packet = BinaryProtocol.decode(bytes);
    if (!packet?.ttl || !PEER_ID.test(packet.senderID)) return;
    if (packet.senderID === this.peerID || !this.isFirst(packet)) return;
    if (chatTypes.includes(packet.type)) return this.takeChat(packet, neighbour);
    // A stranger could have millions of names, and keys for each of them.
    if (this.callBacks.isNear(packet.senderID)) return this.takeGreeting(packet);
  }

  private async takeChat(packet: MeshChatPacket, neighbour: string): Promise<void> {
    const { recipientID = EVERYBODY } = packet;
    if (recipientID === EVERYBODY) {
      if (this.textsToAll.take(neighbour)) await this.takeBroadcast(packet);
    } else if (recipientID === this.peerID) return this.takePrivate(packet);
  }

  private async takeGreeting(packet: MeshChatPacket): Promise<void> {
    const { type, senderID, payload } = packet;
    if (type === PacketType.keyExchange) return this.takeKeys(packet);
    if (type === PacketType.announce)
      this.callBacks.onAnnounce(senderID, safeBytesToString(payload));
  }

  private async takeKeys({ senderID, recipientID, payload }: MeshChatPacket): Promise<void> {
    const before = this.keys.bundleOf(senderID);
    try {
      await this.keys.addPeerPublicKey(senderID, payload);
    } catch {
      return;
    }
    const areNew = before !== this.keys.bundleOf(senderID);
    await this.callBacks.onKeyExchange(senderID, areNew, recipientID === this.peerID);
  }

  private async takeBroadcast({ senderID, payload, signature }: MeshChatPacket): Promise<void> {
    if (!(await this.keys.verify(payload, senderID, signature))) return;
    const message = parseCompatiblePayload(payload, senderID);
    if (message) this.callBacks.onMessageReceived({ ...message, isPrivate: false });
  }

  /** Some phones leave long texts without padding. */
  private async takePrivate(packet: MeshChatPacket): Promise<void> {
    const plain = await this.decrypt(packet);
    if (!plain) return;
    const read = (bytes: Uint8Array) => parseCompatiblePayload(bytes, packet.senderID);
    const message = read(MessagePadding.unpad(plain)) ?? read(plain);
    if (message) this.callBacks.onMessageReceived({ ...message, isPrivate: true });
  }

  /**
   * A message without a signature counts, too: only the two phones have the key that opens it, which proves its author.
   */
  private async decrypt({ senderID, payload, signature }: MeshChatPacket) {
    if (signature && !(await this.keys.verify(payload, senderID, signature))) return undefined;
    return this.keys.decrypt(payload, senderID).catch(() => undefined);
  }

  private isFirst(packet: MeshChatPacket): boolean {
    const id = BinaryProtocol.messageID(packet);
    if (this.processedMessageIDs.has(id) || this.olderMessageIDs.has(id)) return false;
    if (this.processedMessageIDs.size === MOST_REMEMBERED) {
      this.olderMessageIDs = this.processedMessageIDs;
      this.processedMessageIDs = new Set();
    }
    this.processedMessageIDs.add(id);
    return true;
  }
}
