import { Nip29 } from '../../../nostr/codecs/chats/Nip29.ts';
import type { Event } from '../../../nostr/Event.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import type { LiveRecords } from '../../common/database/LiveRecords.ts';
import { RelayKind } from '../../common/network/RelayKind.ts';
import { plainName } from '../../common/plainName.ts';
import { shortId } from '../../common/shortId.ts';
import type { Repetition } from '../../common/thread/Repetition.ts';
import { groupAdminsToString } from './groupAdmins.ts';
import type { RelayGroupDBISAR } from './RelayGroupDBISAR.ts';

const METADATA = 39000;
const ADMINS = 39001;
const MEMBERS = 39002;

/**
 * What groups are called, who runs them and who is in them. Only their relay can say so, and signs it with its own key:
 * anybody could have left other lists there.
 */
export class RelayGroupLists {
  /** By relay, while it is open. Each resolves when everything is known that the relay had. */
  private readonly reading = new Map<string, Promise<void>>();
  private readonly subscriptionIds = new Map<string, string>();
  private readonly repetition: Repetition;

  constructor(
    private readonly circle: OpenCircle,
    private readonly groups: LiveRecords<typeof RelayGroupDBISAR.fields>,
    private readonly groupsOn: (relay: string) => string[],
    /** The relay has let the user in. */
    private readonly joined: (groupId: string, list: Event) => void,
  ) {
    this.repetition = circle.work.repeating(() => this.readRest());
  }

  /**
   * Follows the lists as long as the relay is open. Fails when it does not answer. After that, or when it has ended the
   * subscription, this begins anew the next time, and soon by itself.
   */
  read(relay: string): Promise<void> {
    const known = this.reading.get(relay);
    if (known) return known;
    const hasEnded = () => {
      if (this.reading.get(relay) !== reading) return;
      this.forget(relay);
      this.repetition.soon();
    };
    const reading = this.follow(relay, hasEnded);
    this.reading.set(relay, reading);
    reading.catch(hasEnded);
    return reading;
  }

  /** The relay is closed, or has other groups of the user. */
  forget(relay: string): void {
    this.reading.delete(relay);
    this.circle.connect.closeRequests(this.subscriptionIds.get(relay) ?? '');
  }

  /** Reads the lists of all open relays that are not followed. */
  private readRest(): void {
    const { connect, work } = this.circle;
    const open = connect.relays([RelayKind.relayGroup]);
    for (const relay of open.filter((one) => !this.reading.has(one)))
      work.start('Reading about groups', this.read(relay));
  }

  private async follow(relay: string, hasEnded: () => void): Promise<void> {
    const groupIds = this.groupsOn(relay);
    const known = groupIds.map((groupId) => this.groups.get(groupId).relayPubkey).find(Boolean);
    const relayPubkey = (await this.circle.aboutRelays.fetchRelayKey(relay)) ?? known;
    if (!relayPubkey || !groupIds.length) return;
    const filter = { kinds: [METADATA, ADMINS, MEMBERS], authors: [relayPubkey], '#d': groupIds };
    await new Promise<void>((resolve, reject) => {
      const subscriptionId = this.circle.connect.addSubscriptions(
        { [relay]: [filter] },
        (event) => this.handle(event),
        {
          closeSubscription: false,
          closedCallBack: hasEnded,
          eoseCallBack: ({ status }) => {
            if (status) resolve();
            else reject(new Failure('SilentRelayError', `${relay} does not tell of its groups`));
          },
        },
      );
      this.subscriptionIds.set(relay, subscriptionId);
    });
  }

  private handle(event: Event): void {
    const groupId = Nip29.getGroupIdFromEvent(event) ?? '';
    const changes = this.changesBy(event, this.groups.get(groupId));
    if (changes) this.groups.change(groupId, { relayPubkey: event.pubkey, ...changes });
  }

  private changesBy(event: Event, group: RelayGroupDBISAR): Partial<RelayGroupDBISAR> | undefined {
    const { createdAt, kind } = event;
    if (kind === METADATA && createdAt >= group.lastUpdatedTime) {
      const { about, closed, name, picture, private: isPrivate } = Nip29.decodeMetadata(event, '');
      const shownName = plainName(name) || shortId(group.groupId);
      const texts = { name: shownName, about, picture };
      return { ...texts, closed, private: isPrivate, lastUpdatedTime: createdAt };
    }
    if (kind === ADMINS && createdAt >= group.lastAdminsUpdatedTime) {
      const adminsString = groupAdminsToString(Nip29.decodeGroupAdmins(event));
      return { adminsString, lastAdminsUpdatedTime: createdAt };
    }
    if (kind === MEMBERS && createdAt >= group.lastMembersUpdatedTime) {
      const members = Nip29.decodeGroupMembers(event);
      const { publicKey } = this.circle.signer;
      const wasOutside = group.lastMembersUpdatedTime > 0 && !group.members.includes(publicKey);
      if (wasOutside && members.includes(publicKey)) this.joined(group.groupId, event);
      return { members, lastMembersUpdatedTime: createdAt };
    }
    return undefined;
  }
}
