import { bytesToHex } from '@noble/hashes/utils.js';
import type { CiphersuiteImpl, ClientState, PrivateMessage } from 'ts-mls';
import { GROUP_EVENT } from '../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { trace } from '../../nostr/trace.ts';
import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';
import { messageOf } from '../../platform/messageOf.ts';
import type { ProcessAnswer } from '../MlsEngine.ts';
import { applyCommit } from './applyCommit.ts';
import { adminKeysOf, leavingFrom } from './commitRule.ts';
import {
  departuresAt,
  type Epoch,
  hasCounted,
  lineOf,
  lineSince,
  withDeparture,
} from './epochs.ts';
import type { Group } from './Group.ts';
import { believableDate, CLOCK_DIFFERENCE, withEpoch } from './GroupNotes.ts';
import { describeChange, describeNow } from './groupAnswer.ts';
import { groupDataOf } from './groupData.ts';
import { conversationKeyOf, exporterSecretOf, openGroupEvent } from './groupEvent.ts';
import { idOf, leafAt, memberAt, membersOf, newcomers } from './members.ts';
import { findKey } from './messageKeys.ts';
import { unprotectPrivateMessage } from './mlsInternals.ts';
import { readInnerEvent } from './readInnerEvent.ts';
import type { GroupEvent, StagedMessages } from './StagedMessages.ts';
import { clientConfig } from './suite.ts';
import { untrusted } from './untrusted.ts';

/**
 * How far behind a clock may be, in seconds. Events with an earlier date are from before the user came: they can never
 * be read, and would wait for nothing.
 */
const SLOWEST_CLOCK = 86_400;

/** `moved`: events that had to wait may be readable now. */
type Outcome = 'done' | 'waits' | 'moved';

/** Reads events of one group and applies the commits among them. */
export class GroupReader {
  private readonly answers: ProcessAnswer[] = [];
  private waiting: GroupEvent[] = [];
  private hasLoadedStaged = false;

  constructor(
    private readonly group: Group,
    private readonly staged: StagedMessages,
    private readonly suite: CiphersuiteImpl,
  ) {}

  /** Reads these events, or those that wait if there are none. */
  async read(events: readonly GroupEvent[]): Promise<ProcessAnswer[]> {
    await this.readInOrder(events.length ? events : await this.loadStaged());
    const ahead = this.findAhead();
    if (ahead) this.tell(ahead, { missed_since: this.group.epoch.startedAt });
    await this.stage();
    return this.answers;
  }

  private async readInOrder(events: readonly GroupEvent[]): Promise<void> {
    for (const event of events.toSorted(byTime)) {
      const outcome = await this.tryToRead(event);
      if (outcome === 'waits') this.waiting.push(event);
      if (outcome === 'moved') {
        const again = [...(await this.loadStaged()), ...this.waiting];
        this.waiting = [];
        await this.readInOrder(again);
      }
    }
  }

  /** Returns the newest event that no known epoch opens, if it is later than the user's last one by all clocks. */
  private findAhead(): GroupEvent | undefined {
    const { epoch, isMember, notes } = this.group;
    if (!isMember) return undefined;
    const later = this.waiting.filter(
      ({ createdAt }) => createdAt > epoch.startedAt + CLOCK_DIFFERENCE,
    );
    return later.toSorted(byTime).findLast(({ content }) => !openGroupEvent(content, notes.epochs));
  }

  private async loadStaged(): Promise<GroupEvent[]> {
    if (this.hasLoadedStaged) return [];
    this.hasLoadedStaged = true;
    return this.staged.load(this.group.notes.nostrGroupId);
  }

  private async stage(): Promise<void> {
    const { group, staged, waiting, hasLoadedStaged } = this;
    const { notes } = group;
    const { nostrGroupId } = notes;
    if (hasLoadedStaged) group.others.push(staged.removeAll(nostrGroupId));
    if (!waiting.length) return;
    const others = hasLoadedStaged ? undefined : await staged.size(nostrGroupId);
    const kept = staged.choose(waiting, others);
    group.others.push(staged.removeOld(), staged.put(group.id, nostrGroupId, kept));
    if (kept.length === waiting.length) return;
    group.notes = { ...notes, isMissingEvents: true };
    for (const event of waiting) if (!kept.includes(event)) this.tell(event, { is_dropped: true });
  }

  private async tryToRead(event: GroupEvent): Promise<Outcome> {
    const { length } = this.answers;
    const traced = { id: event.id, kind: GROUP_EVENT };
    try {
      const outcome = await this.readOne(event);
      if (outcome === 'waits') trace('kept', traced, 'it waits for a change of its group');
      if (outcome === 'done' && this.answers.length === length)
        trace('dropped', traced, 'it was read before, or is older than the user here');
      return outcome;
    } catch (error) {
      if (!isUnreadable(error)) throw error;
      trace('dropped', traced, messageOf(error));
      return 'done';
    }
  }

  private async readOne(event: GroupEvent): Promise<Outcome> {
    const { epochs } = this.group.notes;
    const opened = openGroupEvent(event.content, epochs);
    if (!opened) return this.putOff(event);
    const { epoch, message } = opened;
    if (message.epoch !== BigInt(epoch.number)) throw new Unreadable('It is of another epoch');
    switch (message.contentType) {
      case 'application':
        return this.readMessage(event, epoch, message);
      case 'proposal':
        return this.readDeparture(event, epoch, message);
      case 'commit':
        return this.readCommit(event, epoch, message);
    }
  }

  /**
   * Decides about an event that no known epoch opens. It may belong to a later epoch, unless its date is before the
   * current one.
   */
  private putOff(event: GroupEvent): Outcome {
    const { epoch, isMember } = this.group;
    if (!isMember && event.createdAt > epoch.startedAt + CLOCK_DIFFERENCE) {
      this.tell(event, { is_dropped: true }); // it matters only when the user is invited again
      return 'done';
    }
    // The date may come from an inviter whose clock is far ahead.
    const startedAt = believableDate(epoch.startedAt);
    return event.createdAt > startedAt - SLOWEST_CLOCK ? 'waits' : 'done';
  }

  private async readMessage(
    event: GroupEvent,
    epoch: Epoch,
    message: PrivateMessage,
  ): Promise<Outcome> {
    if (await this.isFromOutside(event, epoch, message)) return 'waits';
    const opened = await this.open(epoch, message);
    if (opened === 'own') {
      this.tell(event, { is_own: true });
      return 'done';
    }
    if (opened?.content.contentType !== 'application') return 'done';
    const { sender, content, me } = opened;
    const inner = readInnerEvent(content.applicationData, sender, me, this.group);
    const removal = this.removalOf(sender, epoch);
    if (removal && !isFromBefore(removal, Math.max(event.createdAt, inner.createdAt)))
      throw new Unreadable('Its sender had been removed before');
    this.tell(event, { message: inner });
    return 'done';
  }

  /** Whether the sender came in by a change that does not count. Their message waits until they are in the group. */
  private async isFromOutside(
    event: GroupEvent,
    epoch: Epoch,
    message: PrivateMessage,
  ): Promise<boolean> {
    const { group, suite } = this;
    const { epochs } = group.notes;
    const line = lineOf(epochs);
    const [entry] = line;
    if (!entry || line.includes(epoch)) return false;
    const { leaf, state } = await untrusted(async () =>
      findKey(await group.state(epoch.id), message, suite),
    );
    const sender = memberAt(state, leaf);
    if (this.removalOf(sender, epoch) || (await group.members()).includes(sender)) return false;
    // Members may have gone while the user was out of the group, between two stays: the user never hears of it.
    const mayHaveGone = hasCounted(epoch, epochs) && isFromBefore(entry, event.createdAt);
    return !mayHaveGone;
  }

  /** The later epoch that began with the removal of this member. */
  private removalOf(member: string, epoch: Epoch): Epoch | undefined {
    const later = lineSince(epoch, this.group.notes.epochs);
    return later.find(({ commit }) => commit?.removed.includes(member));
  }

  private async readDeparture(
    event: GroupEvent,
    epoch: Epoch,
    message: PrivateMessage,
  ): Promise<Outcome> {
    const opened = await this.open(epoch, message);
    if (opened === 'own') this.tell(event, { has_left: true });
    if (!opened || opened === 'own' || opened.content.contentType !== 'proposal') return 'done';
    const { proposal } = opened.content;
    const isOwnDeparture =
      proposal.proposalType === 'remove' && proposal.remove.removed === opened.leaf;
    if (!isOwnDeparture) throw new Unreadable('Members can only propose to leave themselves');
    const { notes } = this.group;
    const id = idOf(leafAt(await this.group.state(epoch.id), opened.leaf));
    const known = departuresAt(epoch, notes.epochs);
    if (known.some(({ leaver }) => id.startsWith(leaver))) return 'done';
    this.group.notes = { ...notes, epochs: withDeparture(notes.epochs, epoch, id) };
    if (this.group.isMember) {
      const news = await describeNow(this.group, await this.group.members());
      if (news.leaving_members.includes(opened.sender)) this.tell(event, news);
    }
    return 'moved';
  }

  /**
   * Decrypts a message. Returns nothing when it was read before. Its key is deleted in any case, even if the content is
   * refused.
   */
  private async open(epoch: Epoch, message: PrivateMessage) {
    const before = await this.group.state(epoch.id);
    const opened = await untrusted(async () => {
      const { leaf, state, isUsed } = await findKey(before, message, this.suite);
      if (leaf === state.privatePath.leafIndex) return 'own';
      if (isUsed) return undefined;
      const { tree, content } = await unprotectPrivateMessage(
        state.keySchedule.senderDataSecret,
        message,
        state.secretTree,
        state.ratchetTree,
        state.groupContext,
        clientConfig.keyRetentionConfig,
        this.suite,
      );
      const me = memberAt(state, state.privatePath.leafIndex);
      return { leaf, sender: memberAt(state, leaf), me, content: content.content, tree };
    });
    if (typeof opened === 'object') {
      this.group.useKeys(epoch.id, { ...before, secretTree: opened.tree });
    }
    return opened;
  }

  private async readCommit(
    event: GroupEvent,
    epoch: Epoch,
    message: PrivateMessage,
  ): Promise<Outcome> {
    if (bytesToHex(message.authenticatedData) !== event.pubkey) {
      throw new Unreadable('Somebody else sends the commit with another date');
    }
    const { group, suite } = this;
    const { epochs, ownCommits } = group.notes;
    if (epochs.some(({ id }) => id === event.id)) return 'done';
    const before = await group.state(epoch.id);
    const { state, leaf } = await untrusted(() => findKey(before, message, suite));
    const own = ownCommits.find(({ id }) => id === event.id);
    const applied = own
      ? { ...own, isInvitation: false, entered: await group.state(own.id) }
      : await untrusted(() => applyCommit(state, message, departuresAt(epoch, epochs), suite));
    if (!applied) return 'waits';

    const { removed, hasAdded, isInvitation, entered } = applied;
    const { member: committer, signatureKey } = leafAt(state, leaf);
    if (entered && !own) {
      group.putState(event.id, entered);
      const mustSign = [...group.notes.mustSign, ...newcomers(state, entered)];
      group.notes = { ...group.notes, mustSign: [...new Set(mustSign)] };
    }
    const next: Epoch = {
      id: event.id,
      number: epoch.number + 1,
      startedAt: believableDate(event.createdAt),
      learntAt: currentUnixTimestampSeconds(),
      conversationKey: entered && conversationKeyOf(await exporterSecretOf(entered, suite)),
      adminKeys: entered && adminKeysOf(entered),
      departures: [],
      commit: {
        follows: epoch.id,
        committer,
        signatureKey: bytesToHex(signatureKey),
        createdAt: event.createdAt,
        removed,
        hasAdded,
        hasRenamed: entered !== undefined && nameOf(entered) !== nameOf(state),
        isInvitation,
      },
    };
    await this.goOn(event, next, lineSince(epoch, epochs));
    return 'moved';
  }

  /**
   * Adds the next epoch, and tells what has changed if it counts. Then it takes the place of its `rivals`, which
   * counted until now.
   */
  private async goOn(event: GroupEvent, next: Epoch, rivals: readonly Epoch[]): Promise<void> {
    const { group } = this;
    const { epoch: current } = group;
    const { epochs, isMissingEvents } = group.notes;
    group.notes = withEpoch(group.notes, next);
    if (group.epoch.id === current.id) return;
    group.notes = { ...group.notes, isMissingEvents: false };
    const parting = epochs.find(({ id }) => id === rivals[0]?.commit?.follows) ?? current;
    const before = await group.state(parting.id);
    const leavers = leavingFrom(before, departuresAt(parting, epochs)).map(({ member }) => member);
    const way = lineSince(current, group.notes.epochs);
    const change = await describeChange(group, membersOf(before), way);
    const left = change.removed_members?.filter((member) => leavers.includes(member)) ?? [];
    this.tell(event, {
      ...change,
      ...(left.length && { left_members: left }),
      ...(rivals.length && { undone_changes: rivals.map(({ id }) => id) }),
      ...(isMissingEvents && { ask_again_since: event.createdAt }),
    });
  }

  private tell(event: GroupEvent, answer: Partial<ProcessAnswer>): void {
    this.answers.push({ event_id: event.id, created_at: event.createdAt, ...answer });
  }
}

/**
 * Whether a message was written before its author was removed, which began this epoch. Removed members still have the
 * group's last keys, and can write any date. So the message also has to arrive soon after the news of the removal.
 */
function isFromBefore({ startedAt, learntAt = startedAt }: Epoch, createdAt: number): boolean {
  const isDatedBefore = createdAt <= startedAt + CLOCK_DIFFERENCE;
  return isDatedBefore && currentUnixTimestampSeconds() <= learntAt + CLOCK_DIFFERENCE;
}

const nameOf = (state: ClientState) => groupDataOf(state).name;

function byTime(a: GroupEvent, b: GroupEvent): number {
  return a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1);
}
