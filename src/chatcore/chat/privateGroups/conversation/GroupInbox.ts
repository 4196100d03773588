import type { Alongside, ProcessAnswer } from '../../../../mls/MlsEngine.ts';
import { GROUP_EVENT, Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { trace } from '../../../../nostr/trace.ts';
import { ValueNotifier } from '../../../../platform/ValueNotifier.ts';
import { ConnectStatus } from '../../../common/network/ConnectStatus.ts';
import type { Followed } from '../../../common/network/catchUp/Followed.ts';
import { RelayKind } from '../../../common/network/RelayKind.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import type { GroupOutbox } from '../membership/GroupOutbox.ts';
import type { GroupJournal } from './GroupJournal.ts';
import { MissedChanges } from './MissedChanges.ts';

const FIVE_MINUTES = 300;
const ONE_HOUR = 3600;
const ONE_DAY = 86_400;
/** In milliseconds. Nobody has to be told of a shorter wait. */
const UNNOTICED = 2000;

/** Receives what is sent to the user's groups. */
export class GroupInbox {
  /** Whether people have to wait for what they have missed. */
  readonly isLate = new ValueNotifier(false);
  private lateTimer: ReturnType<typeof setTimeout> | undefined;
  private feed: Followed | undefined;
  private missedChanges: MissedChanges | undefined;

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly outbox: GroupOutbox,
    private readonly groupsCaughtUp: () => void,
  ) {}

  start(): void {
    this.feed = this.parts.circle.catchUp.follow({
      kinds: [GROUP_EVENT],
      by: '#h',
      sources: () => this.groupIds(),
      relayKinds: [RelayKind.circleRelay],
      overlap: { entering: ONE_DAY, returning: ONE_HOUR, urgent: FIVE_MINUTES },
      turnOf: groupIdOf,
      receive: (events) => this.receiveMLSGroupMessages(events),
      caughtUp: () => this.caughtUp(),
    });
    this.missedChanges = new MissedChanges(this.parts, this.feed);
    const { connect, relay, work } = this.parts.circle;
    connect.addConnectStatusListener((changed, status) => {
      if (changed === relay) this.setWaiting(status === ConnectStatus.open);
    });
    void work.hasLeft.then(() => this.setWaiting(false));
  }

  private setWaiting(isWaiting: boolean): void {
    clearTimeout(this.lateTimer);
    this.isLate.value = false;
    if (!isWaiting) return;
    this.lateTimer = setTimeout(() => {
      // Nothing may be missing: a relay that gets one more role says again that it is open.
      this.isLate.value = this.groupIds().some((groupId) => !this.feed?.hasCaughtUp(groupId));
    }, UNNOTICED);
  }

  /** Whether everything is known that has happened in the group. Older groups need only the relay. */
  hasCaughtUp({ groupId, isMLSGroup }: GroupDBISAR): boolean {
    const { connect } = this.parts.circle;
    if (!isMLSGroup) return connect.relays([RelayKind.circleRelay]).length > 0;
    return this.feed?.hasCaughtUp(groupId) ?? false;
  }

  /** Call it when the user has entered a group, or left one. */
  updateMLSGroupSubscription(): void {
    this.feed?.renew();
  }

  /** Reads what has come since. If the user was in the group before, some of it could not be read until now. */
  async enteredAgain(group: GroupDBISAR, since: number): Promise<void> {
    const { circle, records } = this.parts;
    const { groupId, mlsGroupId, privateGroupId } = group;
    this.feed?.askAgain(groupId, since);
    if (mlsGroupId)
      await this.read(group, (alongside) =>
        circle.engine.processStagedMessages(mlsGroupId, alongside),
      );
    if (records.get(privateGroupId)?.askAgainSince)
      records.syncGroupToDB(privateGroupId, { askAgainSince: 0 });
    this.outbox.sendSoon(privateGroupId);
  }

  private async receiveMLSGroupMessages(events: Event[]): Promise<void> {
    const { circle, records } = this.parts;
    const [groupId = ''] = events.map(groupIdOf);
    const group = records.findMine(groupId);
    try {
      if (group)
        return await this.read(group, (alongside) =>
          circle.engine.processMessageForGroup(events, alongside),
        );
    } catch (error) {
      if (records.findMine(groupId)) throw error; // otherwise the group has gone meanwhile
    }
    for (const event of events) this.drop(event, 'the user is not in its group');
  }

  /** Drops an event without counting it as seen: if the user enters its group later, the relay is asked for it again. */
  private drop(event: Pick<Event, 'id' | 'kind'>, reason: string): void {
    this.parts.circle.eventCache.seenEventIds.delete(event.id);
    trace('dropped', event, reason);
  }

  private async read(
    group: GroupDBISAR,
    operation: (alongside: Alongside<ProcessAnswer[]>) => Promise<ProcessAnswer[]>,
  ): Promise<void> {
    const { privateGroupId } = group;
    const isLive = this.hasCaughtUp(group);
    const answers = await this.journal.follow(privateGroupId, operation, isLive);
    for (const { event_id, is_dropped, ask_again_since } of answers) {
      if (is_dropped)
        this.drop({ id: event_id, kind: GROUP_EVENT }, 'its group has no use for it yet');
      if (ask_again_since) await this.enteredAgain(group, ask_again_since);
    }
    this.missedChanges?.follow(group, answers);
    if (answers.some((answer) => answer.group)) this.outbox.sendSoon(privateGroupId);
  }

  /** Goes on for groups that the user had just entered when the app was closed. */
  private goOnEntering(): void {
    const { circle, records } = this.parts;
    for (const { value: group } of records.myGroups.values()) {
      if (!group.askAgainSince) continue;
      const reading = this.enteredAgain(group, group.askAgainSince);
      circle.work.start('Reading what a group has sent', reading);
    }
  }

  private groupIds(): string[] {
    const groups = [...this.parts.records.myGroups.values()].map(({ value }) => value);
    return groups.filter(({ isMLSGroup }) => isMLSGroup).map(({ groupId }) => groupId);
  }

  private caughtUp(): void {
    this.setWaiting(false);
    this.goOnEntering();
    this.missedChanges?.look();
    this.parts.messages.actions.caughtUp('groups');
    this.outbox.caughtUp();
    this.groupsCaughtUp();
  }
}

function groupIdOf(event: Event): string {
  return Nip104.decodeGroupEvent(event).groupId;
}
