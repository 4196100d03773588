import type { Event } from '../../../nostr/Event.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { RelayKind } from '../../common/network/RelayKind.ts';
import { isAcceptedEventKind } from '../../reducedFeatures.ts';
import type { MessageDBISAR } from '../messages/MessageDBISAR.ts';
import { BlockList } from './BlockList.ts';

const GIFT_WRAP = 1059;
/** Gift wraps carry times of up to two days ago. */
const THREE_DAYS = 3 * 86_400;

const privateRelays: RelayKind[] = [
  RelayKind.inbox,
  RelayKind.dm,
  RelayKind.general,
  RelayKind.circleRelay,
];

/** An event that was inside another one, for the user's eyes only. */
export interface PrivateEvent {
  event: Event;
  /** Of the gift wrap. */
  wrapId: string;
  relay: string;
}

/** Who handles what, by the kind of the inner event. When one fails, the event comes again, unless it is unreadable. */
export type PrivateEventHandlers = Partial<
  Record<number, (privateEvent: PrivateEvent) => Promise<void>>
>;

/** Whatever it speaks of can already be read from the database. */
export interface ContactsCallBacks {
  /** A message between two people has come, or is being sent. */
  privateChatMessageCallBack(message: MessageDBISAR): void;
  /** `replacedId` is its own id, unless it had another one before. */
  chatMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void;
  contactUpdatedCallBack(): void;
  /** What was missed has been handled. */
  offlinePrivateMessageFinishCallBack(): void;
}

/** What people send to one another in gift wraps. */
export class Contacts {
  readonly blockList: BlockList;

  constructor(
    private readonly circle: OpenCircle,
    account: Account,
    private readonly callBacks: ContactsCallBacks,
    private readonly handlers: PrivateEventHandlers,
  ) {
    this.blockList = new BlockList(account);
  }

  async init(): Promise<void> {
    this.circle.catchUp.follow({
      kind: GIFT_WRAP,
      by: '#p',
      sources: () => [this.circle.signer.publicKey],
      relayKinds: privateRelays,
      overlap: { entering: THREE_DAYS, returning: THREE_DAYS },
      receive: (event, relay) => this.receive(event, relay),
      caughtUp: () => this.callBacks.offlinePrivateMessageFinishCallBack(),
    });
  }

  private async receive(wrap: Event, relay: string): Promise<void> {
    const { eventCache, signer } = this.circle;
    const event = await signer.openGiftWrap(wrap);
    if (!isAcceptedEventKind(event.kind) || this.blockList.inBlockList(event.pubkey)) return;
    await eventCache.handleOnce(event, relay, async () => {
      await this.handlers[event.kind]?.({ event, wrapId: wrap.id, relay });
    });
  }
}
