import { Nip1 } from '../../nostr/codecs/notes/Nip1.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import { PROFILE } from '../../nostr/signedKinds.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { isPublicRelay } from '../circle/isPublicRelay.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { isSameRelay } from '../circle/relayUrls.ts';
import { fetchEvents, isWithoutAnswer } from '../common/network/askRelays.ts';
import { LONGEST_CHANGE, lateChange } from '../common/network/lateChange.ts';
import type { Repetition } from '../common/thread/Repetition.ts';
import type { Account } from './Account.ts';
import { type Profile, profileContent, type WrittenProfile } from './profileContent.ts';

/** In seconds: two years. Many relays take nothing that is older than three. */
const OLDEST = 63_072_000;

/** What the user has said in another circle, and when; 0 when no relay has it yet. */
export type SaidElsewhere = WrittenProfile & Pick<Event, 'createdAt'>;

/**
 * The signed-in user's profile as the circle's relay has it. The user's other apps write it, too: so it is read first,
 * and only what people have changed here is changed there.
 */
export class PublishedProfile {
  /** Called when the circle's relay knows nothing of the user. */
  saidElsewhere: () => Promise<SaidElsewhere | undefined> = async () => undefined;
  /** Called when the circle's relay has the whole profile, as far as this device knows it. */
  restPublished = () => {};
  private readonly inTurn = oneAfterTheOther();
  private readonly repetition: Repetition;
  /** The time of the last profile that the relay has taken. Relays that store none get each profile once. */
  private acceptedTime = 0;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    this.repetition = circle.work.repeating(() => this.publishSoon());
  }

  /**
   * Shows the changes at once, and publishes them. If the relay does not answer, this fails with `lateChange`, and
   * they go out later by themselves.
   */
  async change(changes: Partial<Profile>): Promise<void> {
    const { connect, relay } = this.circle;
    const changed = new Set([...this.account.me.unpublishedFields, ...Object.keys(changes)]);
    await this.account.syncMe({ ...changes, unpublishedFields: [...changed] });
    const isConnected = await inTime(connect.waitForRelayConnection({ relay }), LONGEST_CHANGE);
    if (!isConnected) throw lateChange();
    const publishing = this.circle.work.track(this.publishRest().then(() => true));
    if (!(await inTime(publishing, LONGEST_CHANGE))) throw lateChange();
  }

  /** Adds the link of the photo, once the app has brought it to this circle: for the user's other apps it is no news. */
  addPicture(picture: string): Promise<void> {
    return this.inTurn(async () => {
      const publishedTime = await this.readTime();
      // Another device may have been quicker.
      if (!this.account.me.picture) await this.publish(publishedTime + 1, { picture });
    });
  }

  /**
   * Returns whether nothing is known of the user here, and a public relay may know more. It learns then who is in this
   * circle, so people are asked first.
   */
  async isUnknown(): Promise<boolean> {
    const { hasRelay, needs, relay } = this.circle;
    const isKnown = () => this.account.me.lastUpdatedTime > 0;
    if (isKnown() || !hasRelay || isPublicRelay(relay, needs.operator)) return false;
    if (await this.saidElsewhere()) return false;
    // A relay that does not answer knows nothing either.
    await this.inTurn(() => this.readTime()).catch(() => {});
    return !isKnown();
  }

  publishSoon(): void {
    this.circle.work.start('Publishing the profile', this.publishRest());
  }

  /** Publishes what the relay lacks. Call it when the relay is connected. */
  publishRest(): Promise<void> {
    return this.inTurn(async () => {
      try {
        await this.publishNews();
        this.restPublished();
      } catch (error) {
        if (!isWithoutAnswer(error)) throw error;
        this.repetition.soon();
        throw lateChange();
      }
    });
  }

  private async publishNews(): Promise<void> {
    const { account } = this;
    const publishedTime = await this.readTime();
    const knownTime = account.me.lastUpdatedTime || (await this.recall());
    if (account.me.unpublishedFields.length)
      await this.publish(Math.max(currentUnixTimestampSeconds(), publishedTime + 1));
    else if (publishedTime < knownTime - 1) await this.repeat(knownTime - 1);
  }

  /** Says here what another profile said. It is dated before that one, so that it never counts more in other apps. */
  private async repeat(createdAt: number): Promise<void> {
    const oldest = currentUnixTimestampSeconds() - OLDEST;
    try {
      await this.publish(createdAt);
    } catch (error) {
      const isSilent = nameOfError(error) === 'SilentRelayError';
      if (isSilent || createdAt >= oldest) throw error;
      await this.publish(oldest);
    }
  }

  /** Takes over what the user has said elsewhere. Returns the time of that profile, or 0 if no relay has one. */
  private async recall(): Promise<number> {
    const { account } = this;
    const said = (await this.saidElsewhere()) ?? (await this.askPublicRelay());
    const change = said && profileContent.readOwn(said, account.currentPubKey);
    if (!change) return 0;
    const { unpublishedFields } = account.me;
    await account.syncMe({
      ...change(account.me),
      unpublishedFields: said.createdAt ? unpublishedFields : [...unpublishedFields, 'name'],
    });
    return said.createdAt;
  }

  /** Asks only in circles that are public, too. Fails without an answer: the user may have a profile there. */
  private async askPublicRelay(): Promise<Event | undefined> {
    const { connect, needs, relay } = this.circle;
    const { address } = needs.operator.endpoints.publicRelay;
    if (!isPublicRelay(relay, needs.operator) || isSameRelay(relay, address)) return undefined;
    return connect.forErrand([address], () => this.fetch(address));
  }

  /** Returns the time of the profile that the relay has; 0 when it has none. Fails without an answer. */
  private async readTime(): Promise<number> {
    const { account } = this;
    const published = await this.fetch(this.circle.relay);
    if (published) await account.profile.handleEvent(published);
    // Earlier versions have stored only a part of it.
    if (published && !account.me.publishedProfile)
      await account.syncMe({ publishedProfile: profileContent.store(published) });
    const { createdAt = 0 } = published ?? {};
    return Math.max(createdAt, this.acceptedTime);
  }

  private async fetch(relay: string): Promise<Event | undefined> {
    const filter = { kinds: [PROFILE], authors: [this.account.currentPubKey] };
    const profiles = await fetchEvents(this.circle.connect, filter, [relay]);
    return profiles.sort((one, other) => other.createdAt - one.createdAt)[0];
  }

  private async publish(createdAt: number, changes: Partial<Profile> = {}): Promise<void> {
    const { account, circle } = this;
    const me = { ...account.me, ...changes };
    const said = profileContent.writeOwn(me);
    const event = await Nip1.setMetadata({ ...said, createdAt }, circle.signer);
    expectSuccess(await circle.connect.sendEvent(event, { toRelays: [circle.relay] }));
    this.acceptedTime = createdAt;
    // People may have changed something again meanwhile.
    const isNewer = (field: string) =>
      account.me[field as keyof Profile] !== me[field as keyof Profile];
    await account.syncMe({
      ...changes,
      publishedProfile: profileContent.store(said),
      lastUpdatedTime: createdAt,
      unpublishedFields: account.me.unpublishedFields.filter(isNewer),
    });
  }
}
