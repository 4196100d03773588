import { GroupActionKind } from '../../../nostr/codecs/chats/GroupActionKind.ts';
import type { SimpleGroups } from '../../../nostr/codecs/lists/Nip51.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { trace } from '../../../nostr/trace.ts';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { LiveRecords } from '../../common/database/LiveRecords.ts';
import { ConnectStatus } from '../../common/network/ConnectStatus.ts';
import type { Followed } from '../../common/network/catchUp/Followed.ts';
import { RelayKind } from '../../common/network/RelayKind.ts';
import { shortId } from '../../common/shortId.ts';
import type { Moment } from '../../moment/Moment.ts';
import type { PublicChatCallBacks } from '../messages/fromPublicMessage.ts';
import type { Messages } from '../messages/Messages.ts';
import { hasPermission } from './groupAdmins.ts';
import type { RelayGroupActions } from './RelayGroupActions.ts';
import { newRelayGroup, RelayGroupDBISAR } from './RelayGroupDBISAR.ts';
import { RelayGroupInbox } from './RelayGroupInbox.ts';
import { RelayGroupLists } from './RelayGroupLists.ts';
import { getHostAndGroupId } from './relayGroupEntry.ts';

/** How many events of each group come by themselves. */
const NEWEST = 200;
const ONE_HOUR = 3600;
const ONE_DAY = 86_400;

interface OtherServices {
  readonly account: Account;
  readonly actions: RelayGroupActions;
  readonly messages: Messages;
  readonly moment: Moment;
}

/** The groups in the user's list that relays keep. The relay decides who is in them and what they are called. */
export class RelayGroup {
  private readonly records: LiveRecords<typeof RelayGroupDBISAR.fields>;
  private readonly lists: RelayGroupLists;
  private readonly inbox: RelayGroupInbox;
  private feed: Followed | undefined;

  constructor(
    private readonly circle: OpenCircle,
    private readonly others: OtherServices,
    callBacks: PublicChatCallBacks,
    /** Whether another chat has this id. */
    private readonly isTaken: (id: string) => boolean,
  ) {
    const { account, messages, moment } = others;
    const keyOf = ({ groupId }: RelayGroupDBISAR) => groupId;
    const unknown = (groupId: string) =>
      newRelayGroup({ groupId, relay: '', name: shortId(groupId), mute: true });
    this.records = new LiveRecords(circle.database, RelayGroupDBISAR, keyOf, unknown);
    this.inbox = new RelayGroupInbox(circle, messages, moment, account.blockList, (message) =>
      callBacks.publicMessageCallBack(message),
    );
    const groupsOn = (relay: string) => this.groupsOn(relay);
    this.lists = new RelayGroupLists(circle, this.records, groupsOn, (groupId, list) => {
      const notice = { kind: 'joined', people: [account.currentPubKey] } as const;
      circle.work.start('Telling of a group', this.inbox.addNotice(list, { groupId }, notice));
    });
  }

  async init(): Promise<void> {
    await this.records.load();
    const { catchUp, connect, hasRelay, work } = this.circle;
    if (!hasRelay) return;
    connect.addConnectStatusListener((relay, status, relayKinds) => {
      if (status !== ConnectStatus.open) this.lists.forget(relay);
      else if (relayKinds.includes(RelayKind.relayGroup) && this.groupsOn(relay).length)
        work.start('Reading about groups', this.lists.read(relay));
    });
    this.feed = catchUp.follow({
      kinds: this.inbox.kinds,
      by: '#h',
      sources: (relay) => this.groupsOn(relay),
      relayKinds: [RelayKind.relayGroup],
      overlap: { entering: ONE_DAY, returning: ONE_HOUR },
      newest: NEWEST,
      // A reaction follows its message, and a deletion what it deletes.
      turnOf: groupIn,
      receive: async (events, relay) => {
        await this.lists.read(relay);
        for (const event of events) await this.receive(event);
      },
    });
    this.others.account.whenMineChanges(['relayGroupsList'], () => {
      this.welcomeBack();
      this.listChanged();
    });
    this.connectToRelays();
  }

  /** Shows its short id until it is known. */
  getRelayGroupNotifier(groupId: string): ValueNotifier<RelayGroupDBISAR> {
    return this.records.notifierOf(groupId);
  }

  /** Deletes the group from this device, with its messages. Its other members don't hear of it. */
  async remove(groupId: string): Promise<void> {
    this.records.change(groupId, { hasLeft: true });
    this.listChanged();
    this.feed?.forget(groupId);
    await this.others.messages.forgetGroupMessages(groupId);
  }

  setMute(groupId: string, mute: boolean): void {
    this.records.change(groupId, { mute });
  }

  /** Loads all events since this time. Returns whether there may be older ones. */
  async loadGroupMessages(groupId: string, since: number): Promise<boolean> {
    return (await this.feed?.fetchSince(groupId, since)) ?? false;
  }

  /** For a user who has deleted all messages: from now on no older ones come. */
  giveUpOlder(groupId: string): void {
    this.feed?.giveUpOlder(groupId);
  }

  /** Whether the user may delete what others have written, for everybody. */
  mayDelete(groupId: string): boolean {
    const { currentPubKey } = this.others.account;
    return hasPermission(this.records.get(groupId), currentPubKey, GroupActionKind.deleteEvent);
  }

  /** Deletes a message for everybody. If the relay refuses it, the message stays here, too. */
  async deleteMessageFromRelay(groupId: string, messageId: string): Promise<OKEvent> {
    const result = await this.others.actions.deleteEvent(this.records.get(groupId), messageId);
    if (result.status) await this.others.messages.deleteMessagesFromDB([messageId]);
    return result;
  }

  private async receive(event: Event): Promise<void> {
    const groupId = groupIn(event);
    // Without this check one relay could write into the groups of another.
    const namesOne = event.tags.filter(([name]) => name === 'h').length === 1;
    if (namesOne && this.myGroups.has(groupId))
      await this.inbox.receive(event, this.records.get(groupId));
    else trace('dropped', event, 'it belongs to no group of the user');
  }

  /** By id, with their relay. Of two with the same id the first one counts. */
  private get myGroups(): Map<string, string> {
    const groups = this.listed.filter(
      ({ groupId, relay }) =>
        groupId && relay && !this.isTaken(groupId) && !this.records.get(groupId).hasLeft,
    );
    return new Map(groups.reverse().map(({ groupId, relay }) => [groupId, relay]));
  }

  private get listed(): SimpleGroups[] {
    return this.others.account.me.relayGroupsList.map(getHostAndGroupId);
  }

  /** Groups that other apps don't list any more are no longer marked as left. Listed again, they come back. */
  private welcomeBack(): void {
    const listed = new Set(this.listed.map(({ groupId }) => groupId));
    for (const { groupId } of this.records.all())
      if (!listed.has(groupId)) this.records.change(groupId, { hasLeft: false });
  }

  private groupsOn(relay: string): string[] {
    return [...this.myGroups].flatMap(([groupId, itsRelay]) => (itsRelay === relay ? groupId : []));
  }

  private connectToRelays(): void {
    const { connect, work } = this.circle;
    for (const [groupId, relay] of this.myGroups) this.records.change(groupId, { relay });
    const relays = [...new Set(this.myGroups.values())];
    work.start('Connecting to groups', connect.connectRelays(relays, RelayKind.relayGroup));
  }

  private listChanged(): void {
    const { connect, work } = this.circle;
    const open = connect.relays([RelayKind.relayGroup]);
    const wanted = new Set(this.myGroups.values());
    const left = open.filter((relay) => !wanted.has(relay));
    connect.closeConnects(left, RelayKind.relayGroup);
    for (const relay of open) this.lists.forget(relay);
    this.connectToRelays();
    const again = open.filter((relay) => wanted.has(relay)).map((relay) => this.lists.read(relay));
    work.start('Reading about groups', Promise.all(again));
    this.feed?.renew();
  }
}

function groupIn({ tags }: Event): string {
  return tags.find(([name]) => name === 'h')?.[1] ?? '';
}
