import { GIFT_WRAP } from '../../../nostr/codecs/chats/Nip59.ts';
import { Nip51 } from '../../../nostr/codecs/lists/Nip51.ts';
import { Nip42 } from '../../../nostr/codecs/Nip42.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import { PRIVATE_FILE, PRIVATE_TEXT } from '../../../nostr/signedKinds.ts';
import { trace } from '../../../nostr/trace.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import type { Followed } from '../../common/network/catchUp/Followed.ts';
import { receivingRelays } from '../../common/network/RelayKind.ts';
import { isAcceptedEventKind } from '../../reducedFeatures.ts';
import type { Messages } from '../messages/Messages.ts';
import { PrivateChat, type PrivateChatCallBacks } from './PrivateChat.ts';
import { SecretChat, type SecretChatCallBacks } from './SecretChat.ts';

const ONE_HOUR = 3600;
const ONE_DAY = 86_400;
/** Gift wraps carry times of up to two days ago. */
const THREE_DAYS = 3 * ONE_DAY;

/** The kinds of messages from other apps: those in a gift wrap, and those without one. */
const wrappedMessages: number[] = [PRIVATE_TEXT, PRIVATE_FILE];
const PRIVATE_MESSAGE = 4;

/** An event that was inside another one, for the user's eyes only. */
export interface PrivateEvent {
  event: Event;
  /** Of the gift wrap. */
  wrapId: string;
  relay: string;
}

/** By the kind of the inner event. When a handler fails, the event comes again, unless it is unreadable. */
type PrivateEventHandlers = Partial<Record<number, (privateEvent: PrivateEvent) => Promise<void>>>;

export interface ContactsCallBacks extends PrivateChatCallBacks, SecretChatCallBacks {
  contactUpdatedCallBack(): void;
  /** What was missed has been handled. */
  offlinePrivateMessageFinishCallBack(): void;
}

/** What people send to one another in gift wraps, and what the signed-in user keeps about them. */
export class Contacts {
  readonly privateChat: PrivateChat;
  readonly secretChat: SecretChat;
  private feed: Followed | undefined;
  /**
   * What the circle's relay has said if it does not hand out gift wraps to this user. Invitations come in them: without
   * them nobody can begin a chat with the user. Empty for all other relays.
   */
  readonly refusal = new ValueNotifier('');
  /** In seconds: when messages from other apps were first let in here. */
  private firstDay = 0;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly messages: Messages,
    private readonly callBacks: ContactsCallBacks,
    private readonly handlers: PrivateEventHandlers,
  ) {
    this.privateChat = new PrivateChat(circle, account, messages, callBacks);
    this.secretChat = new SecretChat(circle, account, messages, callBacks);
    account.whenMineChanges(['friendsList'], () => {
      circle.work.start('Reading the list of friends', this.syncContactsFromDB());
    });
  }

  async init(): Promise<void> {
    await this.secretChat.init();
    if (isAcceptedEventKind(PRIVATE_MESSAGE, this.circle.needs.operator)) this.followOtherApps();
    this.feed = this.circle.catchUp.follow({
      kinds: [GIFT_WRAP],
      by: '#p',
      sources: () => [this.circle.signer.publicKey],
      relayKinds: receivingRelays,
      overlap: { entering: THREE_DAYS, returning: THREE_DAYS },
      receive: async (wraps, relay) => {
        await Promise.all(wraps.map((wrap) => this.receive(wrap, relay)));
      },
      refused: (words, relay) => {
        if (relay === this.circle.relay && Nip42.authRequired(words)) this.refusal.value = words;
      },
      caughtUp: () => {
        this.messages.actions.caughtUp('contacts');
        this.privateChat.unsent.sendSoon();
        this.callBacks.offlinePrivateMessageFinishCallBack();
      },
    });
  }

  /** Fetches the gift wraps of the last days once more, except for those that have been handled. */
  askAgain(): void {
    const since = currentUnixTimestampSeconds() - THREE_DAYS;
    this.feed?.askAgain(this.circle.signer.publicKey, since);
  }

  /** Follows messages without a gift wrap: those to the user, and those that the user writes in other apps. */
  private followOtherApps(): void {
    const { catchUp, signer } = this.circle;
    this.firstDay = catchUp.firstDayOf('other apps');
    for (const by of ['#p', 'authors'] as const) {
      catchUp.follow({
        name: `${PRIVATE_MESSAGE} ${by}`,
        kinds: [PRIVATE_MESSAGE],
        by,
        sources: () => [signer.publicKey],
        relayKinds: receivingRelays,
        since: this.firstDay,
        overlap: { entering: ONE_DAY, returning: ONE_HOUR },
        receive: async (events) => {
          await Promise.all(events.map((event) => this.receiveUnwrapped(event)));
        },
      });
    }
  }

  async muteFriend(pubKey: string): Promise<void> {
    await this.account.saveUserToDB(pubKey, { mute: true });
  }

  async unMuteFriend(pubKey: string): Promise<void> {
    await this.account.saveUserToDB(pubKey, { mute: false });
  }

  /** Changes what the user calls somebody. Only the user sees it. */
  async updateContactNickName(pubKey: string, nickName: string): Promise<void> {
    await this.account.saveUserToDB(pubKey, { nickName });
  }

  /** Friends without a nickname get the one from the list, which other clients write, too. */
  private async syncContactsFromDB(): Promise<void> {
    const { account, circle } = this;
    const { people } = await Nip51.fromContent(account.me.friendsList, circle.signer);
    for (const { pubkey, petName } of people) {
      const user = await account.getUserInfo(pubkey);
      if (user && petName && !user.nickName)
        await account.saveUserToDB(pubkey, { nickName: petName });
    }
    this.callBacks.contactUpdatedCallBack();
  }

  /** The inner event may come in several wraps: it is handled once. */
  private async receive(wrap: Event, relay: string): Promise<void> {
    const { eventCache, signer } = this.circle;
    const event = await signer.openGiftWrap(wrap);
    const handle = this.handlers[event.kind];
    // Other kinds must not count as seen: anybody can wrap a copy of an event that is still on its way to somebody.
    if (!handle || !isAcceptedEventKind(event.kind, this.circle.needs.operator))
      return trace('dropped', event, 'nobody handles its kind');
    if (this.account.blockList.inBlockList(event.pubkey))
      return trace('dropped', event, 'its sender is blocked');
    if (wrappedMessages.includes(event.kind) && event.createdAt < this.firstDay)
      return trace('dropped', event, 'it is from before other apps were let in');
    trace('received', event, `in ${wrap.id.slice(0, 8)}`);
    await eventCache.handleOnce(event, relay, () => handle({ event, wrapId: wrap.id, relay }));
  }

  private async receiveUnwrapped(event: Event): Promise<void> {
    if (this.account.blockList.inBlockList(event.pubkey))
      return trace('dropped', event, 'its sender is blocked');
    await this.privateChat.handlePrivateMessage(event);
  }
}
