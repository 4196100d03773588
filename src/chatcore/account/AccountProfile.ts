import { Nip1 } from '../../nostr/codecs/notes/Nip1.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { trace } from '../../nostr/trace.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { fetchEvents } from '../common/network/askRelays.ts';
import { ConnectStatus } from '../common/network/ConnectStatus.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import { myProfileKinds, userProfileKinds } from '../reducedFeatures.ts';
import type { Account } from './Account.ts';
import { MOST_ASKED, ProfileQueue } from './ProfileQueue.ts';
import { type Profile, profileContent } from './profileContent.ts';
import { UserDBISAR } from './UserDBISAR.ts';
import { userUpdates } from './userUpdates.ts';

const LONGEST_WAIT = 10_000;
const ONE_HOUR = 3600;
const ONE_DAY = 86_400;
/** Where people publish what they tell about themselves. */
const profileRelays: RelayKind[] = [RelayKind.general, RelayKind.circleRelay];

/** Brings people's records up to date with what they publish, and publishes the signed-in user's profile. */
export class AccountProfile {
  private readonly queue: ProfileQueue;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    const profiles = {
      // Somebody whose record was deleted meanwhile needs none.
      hasProfile: (pubKey: string) => account.userCache.get(pubKey)?.value.lastUpdatedTime !== 0,
      fetch: (pubKeys: string[]) => this.fetch(pubKeys, userProfileKinds(circle.needs.operator)),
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

  /** Keeps the profiles of these people up to date. Call the returned function when `people` has changed. */
  follow(people: () => string[]): () => void {
    const feed = this.circle.catchUp.follow({
      kinds: [0],
      by: 'authors',
      sources: () => people().slice(-MOST_ASKED),
      relayKinds: profileRelays,
      overlap: { entering: ONE_DAY, returning: ONE_HOUR },
      receive: async (events) => {
        await Promise.all(events.map((event) => this.handleEvent(event)));
      },
    });
    return () => feed.renew();
  }

  /** Asks the circle's relays if none are named. Returns the newest record, also when no relay has anything. */
  async reloadProfileFromRelay(pubKey: string, relays?: string[]): Promise<UserDBISAR | undefined> {
    const user = await this.account.getUserInfo(pubKey);
    if (!user) return undefined;
    const isMe = user.pubKey === this.account.currentPubKey;
    const kindsOf = isMe ? myProfileKinds : userProfileKinds;
    await this.fetch([user.pubKey], kindsOf(this.circle.needs.operator), relays);
    return this.account.getUserNotifier(user.pubKey).value;
  }

  /** Asks a relay that the circle does not use. Returns whether it can be reached. */
  async reloadProfileFromElsewhere(pubKey: string, relay: string): Promise<boolean> {
    const { connect } = this.circle;
    return connect.forErrand([relay], async () => {
      if (connect.webSockets.get(relay)?.status !== ConnectStatus.open) return false;
      await this.reloadProfileFromRelay(pubKey, [relay]);
      return true;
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

  /**
   * Returns nothing when the circle's relay does not take the profile. The changes are kept here all the same. In a circle
   * without a relay, nothing else happens.
   */
  async updateProfile(changes: Partial<Profile>): Promise<UserDBISAR | undefined> {
    const { connect, relay, signer } = this.circle;
    // The new date is stored at once, so that the last profile changes nothing when it arrives meanwhile. The date has to
    // be later than the last one, also when that is from a device whose clock is ahead.
    const createdAt = Math.max(currentUnixTimestampSeconds(), this.account.me.lastUpdatedTime + 1);
    const me = await this.account.syncMe({ ...changes, lastUpdatedTime: createdAt });
    if (!this.circle.hasRelay) return me;
    const profile = profileContent.write(me);
    const event = await Nip1.setMetadata({ profile, createdAt }, signer);
    await inTime(connect.waitForRelayConnection({ relay }), LONGEST_WAIT);
    const { status } = await connect.sendEvent(event, { toRelays: [relay] });
    return status ? this.account.me : undefined;
  }

  /** Returns the time of the user's profile on the circle's relay; 0 when there is none. Fails without an answer. */
  async readPublishedTime(): Promise<number> {
    const { connect, relay } = this.circle;
    const filter = { kinds: [0], authors: [this.account.currentPubKey] };
    const profiles = await fetchEvents(connect, filter, [relay]);
    for (const profile of profiles) await this.handleEvent(profile);
    return Math.max(0, ...profiles.map(({ createdAt }) => createdAt));
  }

  private opened(relay: string): void {
    const reload = this.reloadProfileFromRelay(this.account.currentPubKey, [relay]);
    this.circle.work.start('Reading the own profile', reload);
    this.queue.sync();
  }

  /** Returns whether a relay has sent all that it has. */
  private async fetch(pubKeys: string[], kinds: number[], relays?: string[]): Promise<boolean> {
    const updates: Promise<void>[] = [];
    let isAnswered = false;
    await new Promise<void>((resolve) => {
      const receive = (event: Event) => {
        const update = this.handleEvent(event);
        updates.push(update);
        return update;
      };
      this.circle.connect.addSubscription([{ kinds, authors: pubKeys }], receive, {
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
