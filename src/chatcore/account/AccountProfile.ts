import { FOLLOWED } from '../../nostr/codecs/lists/Nip2.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import type { Filter } from '../../nostr/Filter.ts';
import { PROFILE } from '../../nostr/signedKinds.ts';
import { trace } from '../../nostr/trace.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { ConnectStatus } from '../common/network/ConnectStatus.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import { myProfileKinds, userProfileKinds } from '../reducedFeatures.ts';
import type { Account } from './Account.ts';
import { MOST_ASKED, ProfileQueue } from './ProfileQueue.ts';
import { PublishedProfile } from './PublishedProfile.ts';
import type { Profile } from './profileContent.ts';
import { UserDBISAR } from './UserDBISAR.ts';
import { userUpdates } from './userUpdates.ts';

const ONE_HOUR = 3600;
const ONE_DAY = 86_400;
/** In milliseconds: how long a relay that a link has named may go on with its answer. A hostile one would never end it. */
const LONGEST_ANSWER = 10_000;
/** Where people publish what they tell about themselves. */
const profileRelays: RelayKind[] = [RelayKind.general, RelayKind.circleRelay];

/** Brings people's records up to date with what they publish. */
export class AccountProfile {
  readonly published: PublishedProfile;
  private readonly queue: ProfileQueue;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    this.published = new PublishedProfile(circle, account);
    const profiles = {
      // Somebody whose record was deleted meanwhile needs none.
      hasProfile: (pubKey: string) => account.userCache.get(pubKey)?.value.lastUpdatedTime !== 0,
      fetch: (pubKeys: string[]) => this.fetch([this.profilesOf(pubKeys)]),
    };
    this.queue = new ProfileQueue(profiles, circle.work);
    circle.connect.addConnectStatusListener((relay, status, relayKinds) => {
      const isOpen = status === ConnectStatus.open;
      if (isOpen && relayKinds.some((kind) => profileRelays.includes(kind))) this.opened(relay);
    });
  }

  /** Asks for the profile soon, unless it is known. */
  want({ pubKey, lastUpdatedTime }: UserDBISAR): void {
    if (!lastUpdatedTime && pubKey !== this.account.currentPubKey) this.queue.add(pubKey);
  }

  /**
   * Keeps the profiles of these people up to date. Call the returned function when `people` may have changed. Each caller
   * but one has a `name` of its own.
   */
  follow(people: () => string[], name?: string): () => void {
    const sources = () => people().slice(-MOST_ASKED);
    const feed = this.circle.catchUp.follow({
      name,
      kinds: [0],
      by: 'authors',
      sources,
      relayKinds: profileRelays,
      overlap: { entering: ONE_DAY, returning: ONE_HOUR },
      receive: async (events) => {
        await Promise.all(events.map((event) => this.handleEvent(event)));
      },
    });
    const listed = () => sources().sort().join();
    let last = listed();
    return () => {
      const next = listed();
      if (next !== last) feed.renew();
      last = next;
    };
  }

  /** Asks the circle's relays if none are named. Returns the newest record, also when no relay has anything. */
  async reloadProfileFromRelay(pubKey: string, relays?: string[]): Promise<UserDBISAR | undefined> {
    const user = await this.account.getUserInfo(pubKey);
    if (!user) return undefined;
    await this.reload(user.pubKey, relays);
    return this.account.getUserNotifier(user.pubKey).value;
  }

  /** Asks a relay that the circle does not use. Returns whether it has answered. */
  async reloadProfileFromElsewhere(pubKey: string, relay: string): Promise<boolean> {
    const { connect } = this.circle;
    return connect.forErrand([relay], async () => {
      if (connect.webSockets.get(relay)?.status !== ConnectStatus.open) return false;
      const isAnswered = (await inTime(this.reload(pubKey, [relay]), LONGEST_ANSWER)) ?? false;
      if (pubKey === this.account.currentPubKey) this.published.publishSoon();
      return isAnswered;
    });
  }

  /** Takes a profile or a list. Nothing changes when a newer one is known. */
  async handleEvent(event: Event): Promise<void> {
    const { account, circle } = this;
    const update = userUpdates[event.kind];
    if (!update || !(await account.getUserInfo(event.pubkey))) return;
    const { newerThan, dated, read } = update;
    const user = account.getUserNotifier(event.pubkey);
    const isNews = () => !newerThan || event.createdAt > user.value[newerThan];
    if (!isNews()) return;
    const changes = await read(event, circle.signer, circle.database);
    if (!changes || !isNews()) return;
    await account.saveUserToDB(event.pubkey, {
      ...(typeof changes === 'function' ? changes(user.value) : changes),
      ...(dated && { [dated]: event.createdAt }),
    });
  }

  /** Takes a profile that was sent to the user alone, but no stranger's: they would count as people of the circle. */
  async handlePrivateEvent(event: Event): Promise<void> {
    const { account, circle } = this;
    const isAuthor = 'WHERE pubKey = ?';
    const isKnown =
      account.userCache.has(event.pubkey) ||
      (await circle.database.find(UserDBISAR, isAuthor, [event.pubkey])).length > 0;
    if (!isKnown) return trace('dropped', event, 'its author is a stranger');
    await this.handleEvent(event);
  }

  /** Changes the signed-in user's profile. In a circle without a relay, only this device knows it. */
  async updateProfile(changes: Partial<Profile>): Promise<UserDBISAR> {
    const { account, circle } = this;
    if (circle.hasRelay) {
      await this.published.change(changes);
    } else {
      const next = account.me.lastUpdatedTime + 1;
      const lastUpdatedTime = Math.max(currentUnixTimestampSeconds(), next);
      await account.syncMe({ ...changes, lastUpdatedTime });
    }
    return account.me;
  }

  /** The profile itself comes to those who follow it. */
  private opened(relay: string): void {
    this.circle.work.start('Reading the own lists', this.fetch(this.ownLists(), [relay]));
    this.queue.sync();
  }

  /** Returns whether a relay has sent all that it has. */
  private reload(pubKey: string, relays?: string[]): Promise<boolean> {
    const lists = pubKey === this.account.currentPubKey ? this.ownLists() : [];
    return this.fetch([this.profilesOf([pubKey]), ...lists], relays);
  }

  private profilesOf(authors: string[]): Filter {
    return { kinds: userProfileKinds(this.circle.needs.operator), authors };
  }

  /** What the signed-in user has published beside the profile. Whom they follow can be a long list. */
  private ownLists(): Filter[] {
    const { currentPubKey, me } = this.account;
    const authors = [currentPubKey];
    const followed = { kinds: [FOLLOWED], authors, since: me.lastFollowingListUpdatedTime + 1 };
    const others = myProfileKinds(this.circle.needs.operator).filter(
      (kind) => kind !== PROFILE && kind !== FOLLOWED,
    );
    return others.length ? [followed, { kinds: others, authors }] : [followed];
  }

  /** Returns whether a relay has sent all that it has. */
  private async fetch(filters: Filter[], relays?: string[]): Promise<boolean> {
    const updates: Promise<void>[] = [];
    let isAnswered = false;
    await new Promise<void>((resolve) => {
      const receive = (event: Event) => {
        const update = this.handleEvent(event);
        updates.push(update);
        return update;
      };
      this.circle.connect.addSubscription(filters, receive, {
        relays,
        eoseCallBack: ({ status }, _, unfinished) => {
          isAnswered ||= status;
          if (!unfinished.length) resolve();
        },
      });
    });
    await Promise.allSettled(updates);
    return isAnswered;
  }
}
