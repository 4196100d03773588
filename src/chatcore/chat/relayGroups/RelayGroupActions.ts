import { GroupModeration } from '../../../nostr/codecs/chats/GroupModeration.ts';
import { Nip29 } from '../../../nostr/codecs/chats/Nip29.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { fetchEvents } from '../../common/network/askRelays.ts';
import { ModerationDBISAR, toModerationDB } from './ModerationDBISAR.ts';
import { newRelayGroup, RelayGroupDBISAR } from './RelayGroupDBISAR.ts';

const METADATA = 39000;

/** What admins ask the relay of their group to do. It has to be connected. */
export class RelayGroupActions {
  private lastTime = 0;

  constructor(private readonly circle: OpenCircle) {}

  /** Returns nothing when the relay has no such group, and fails when it does not answer. */
  async searchGroupMetadataFromRelay(
    groupId: string,
    relay: string,
  ): Promise<RelayGroupDBISAR | undefined> {
    const { connect, database } = this.circle;
    const relayPubkey = await this.circle.aboutRelays.fetchRelayKey(relay);
    // Relays may keep what others say of their groups.
    const signed = relayPubkey ? { authors: [relayPubkey] } : {};
    const filter = { kinds: [METADATA], '#d': [groupId], ...signed };
    const events = await fetchEvents(connect, filter, [relay]);
    const [newest] = events.sort((a, b) => b.createdAt - a.createdAt);
    if (!newest) return undefined;
    const { id: _, ...description } = Nip29.decodeMetadata(newest, relay);
    const found = newRelayGroup({
      ...description,
      relayPubkey: relayPubkey ?? '',
      lastUpdatedTime: newest.createdAt,
    });
    database.saveToDB(RelayGroupDBISAR, found);
    return found;
  }

  /** Creates a group, of which the user is the admin. */
  async createGroup(group: RelayGroupDBISAR): Promise<OKEvent> {
    const { connect, signer } = this.circle;
    const event = await Nip29.encodeCreateGroup(group, signer);
    return connect.sendEvent(event, { toRelays: [group.relay] });
  }

  /** Changes the description. From then on only members can read the group, and only admins let people in. */
  async editMetadata(group: RelayGroupDBISAR, about: string): Promise<OKEvent> {
    const moderation = GroupModeration.editMetadata({ groupId: group.groupId, about });
    const answer = await this.sendModeration(group, moderation);
    const { closed, name, picture, private: isPrivate } = moderation;
    const changed = { ...group, about, closed, name, picture, private: isPrivate };
    if (answer.status) this.circle.database.saveToDB(RelayGroupDBISAR, changed);
    return answer;
  }

  /** Deletes an event for everybody. */
  deleteEvent(group: RelayGroupDBISAR, eventId: string): Promise<OKEvent> {
    const { groupId } = group;
    return this.sendModeration(group, GroupModeration.deleteEvent({ groupId, eventId }));
  }

  private async sendModeration(
    { relay }: RelayGroupDBISAR,
    moderation: GroupModeration,
  ): Promise<OKEvent> {
    const { connect, database, signer } = this.circle;
    // The same action in the same second would be the same event, which the relay knows already.
    this.lastTime = Math.max(currentUnixTimestampSeconds(), this.lastTime + 1);
    const draft = { ...moderation, createdAt: this.lastTime };
    const event = await Nip29.encodeGroupModeration(draft, signer);
    const answer = await connect.sendEvent(event, { toRelays: [relay] });
    if (answer.status)
      database.saveToDB(ModerationDBISAR, toModerationDB(Nip29.decodeModeration(event)));
    return answer;
  }
}
