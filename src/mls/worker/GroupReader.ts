import { bytesToHex } from '@noble/hashes/utils.js';
import type { CiphersuiteImpl, ClientState, PrivateMessage } from 'ts-mls';
import { unprotectPrivateMessage } from 'ts-mls/messageProtection.js';
import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';
import type { ProcessAnswer } from '../MlsEngine.ts';
import { applyCommit } from './applyCommit.ts';
import { adminsOf } from './commitRule.ts';
import type { Group } from './Group.ts';
import {
  CLOCK_DIFFERENCE,
  type Epoch,
  isBefore,
  noteDeparture,
  type Rank,
  type Step,
  stepOn,
} from './GroupNotes.ts';
import { groupAnswer } from './groupAnswer.ts';
import { conversationKeyOf, exporterSecretOf, openGroupEvent } from './groupEvent.ts';
import { memberAt } from './members.ts';
import { findKey } from './messageKeys.ts';
import { readInnerEvent } from './readInnerEvent.ts';
import type { GroupEvent, StagedMessages } from './StagedMessages.ts';
import { clientConfig } from './suite.ts';
import { untrusted } from './untrusted.ts';

/** Nobody is believed to be later than this: events from before the user came would wait for nothing. */
const SLOWEST_CLOCK = 86_400;
/** Of one group. */
const MOST_STAGED = 1000;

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

  async read(events: readonly GroupEvent[]): Promise<ProcessAnswer[]> {
    await this.readInOrder(events);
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

  private async loadStaged(): Promise<GroupEvent[]> {
    if (this.hasLoadedStaged) return [];
    this.hasLoadedStaged = true;
    return this.staged.load(this.group.id);
  }

  private async stage(): Promise<void> {
    const { group, staged, waiting, hasLoadedStaged } = this;
    if (hasLoadedStaged) group.others.push(staged.removeAll(group.id));
    if (!waiting.length) return;
    const room = MOST_STAGED - (hasLoadedStaged ? 0 : await staged.count(group.id));
    const { notes } = group;
    group.others.push(
      staged.removeOld(group.id),
      staged.put(group.id, notes.nostrGroupId, waiting.slice(0, room)),
    );
    if (waiting.length <= room) return;
    group.notes = { ...notes, isMissingEvents: true };
    for (const event of waiting.slice(room)) this.tell(event, { is_dropped: true });
  }

  private async tryToRead(event: GroupEvent): Promise<Outcome> {
    try {
      return await this.readOne(event);
    } catch (error) {
      if (isUnreadable(error)) return 'done';
      throw error;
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
        return this.readDeparture(epoch, message);
      case 'commit':
        return this.readCommit(event, epoch, message);
    }
  }

  /** Who sends in a later epoch has seen the commit that began this one. */
  private putOff(event: GroupEvent): Outcome {
    const { startedAt, end } = this.group.epoch;
    if (end && event.createdAt > end.rank.createdAt + CLOCK_DIFFERENCE) {
      this.tell(event, { is_dropped: true }); // it matters only when the user is invited again
      return 'done';
    }
    return event.createdAt > startedAt - SLOWEST_CLOCK ? 'waits' : 'done';
  }

  private async readMessage(
    event: GroupEvent,
    epoch: Epoch,
    message: PrivateMessage,
  ): Promise<Outcome> {
    const opened = await this.open(epoch, message);
    if (opened === 'own') {
      this.tell(event, { is_own: true });
      return 'done';
    }
    if (opened?.content.contentType !== 'application') return 'done';
    const { sender, content } = opened;
    const inner = readInnerEvent(content.applicationData, sender, this.group.notes.mustSign);
    if (inner.createdAt > this.removalOf(sender, epoch) + CLOCK_DIFFERENCE) {
      throw new Unreadable('Its sender had been removed before');
    }
    this.tell(event, { message: inner });
    return 'done';
  }

  /** When somebody who was in this epoch left or was removed. */
  private removalOf(member: string, epoch: Epoch): number {
    const last = this.group.notes.epochs.find(
      ({ number, end }) => number >= epoch.number && end?.removed.includes(member),
    );
    return last?.end?.rank.createdAt ?? Number.POSITIVE_INFINITY;
  }

  private async readDeparture(epoch: Epoch, message: PrivateMessage): Promise<Outcome> {
    const opened = await this.open(epoch, message);
    if (!opened || opened === 'own' || opened.content.contentType !== 'proposal') return 'done';
    const { proposal } = opened.content;
    const isOwnDeparture =
      proposal.proposalType === 'remove' && proposal.remove.removed === opened.leaf;
    if (!isOwnDeparture) throw new Unreadable('Members can only propose to leave themselves');
    this.group.notes = noteDeparture(this.group.notes, epoch.number, opened.sender);
    return 'moved';
  }

  /** Nothing when it was read before. The key that it used up is gone, whatever comes of the content. */
  private async open(epoch: Epoch, message: PrivateMessage) {
    const before = await this.group.state(epoch.number);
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
      return { leaf, sender: memberAt(state, leaf), content: content.content, tree };
    });
    if (typeof opened === 'object') {
      this.group.useKeys({ ...before, secretTree: opened.tree });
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
    const own = this.group.notes.ownCommits.find(({ pubkey }) => pubkey === event.pubkey);
    const before = await this.group.state(epoch.number);
    const { state, leaf } = await untrusted(() => findKey(before, message, this.suite));
    const rank: Rank = {
      isByAdmin: adminsOf(state).includes(memberAt(state, leaf)),
      createdAt: event.createdAt,
      eventId: event.id,
    };
    if (epoch.end && !isBefore(rank, epoch.end.rank)) return 'done';
    const applied = own
      ? { ...own, entered: await this.group.outcome(own.pubkey) }
      : await untrusted(() => applyCommit(state, message, epoch.departures, this.suite));
    if (!applied) return 'waits';
    await this.enter(event, { epoch: epoch.number, rank, ...applied });
    return 'moved';
  }

  private async enter(event: GroupEvent, { entered, ...step }: Entrance): Promise<void> {
    const { group } = this;
    const before = await group.members();
    const isMissingEvents = group.notes.isMissingEvents;
    const conversationKey =
      entered && conversationKeyOf(await exporterSecretOf(entered, this.suite));
    group.notes = stepOn(group.notes, { ...step, conversationKey });
    if (entered) group.putState(entered);
    const after = await group.members();
    this.tell(event, {
      group: groupAnswer(await group.state(), after),
      added_members: after.filter((member) => !before.includes(member)),
      removed_members: before.filter((member) => !after.includes(member)),
      ...(isMissingEvents && { ask_again_since: event.createdAt }),
    });
  }

  private tell(event: GroupEvent, answer: Partial<ProcessAnswer>): void {
    this.answers.push({ event_id: event.id, created_at: event.createdAt, ...answer });
  }
}

interface Entrance extends Omit<Step, 'conversationKey'> {
  entered: ClientState | undefined;
}

function byTime(a: GroupEvent, b: GroupEvent): number {
  return a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1);
}
