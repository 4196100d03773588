import type { Unsent } from '../../../../mls/MlsEngine.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { failureOf } from '../../../../nostr/failureOf.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { Failure } from '../../../../platform/Failure.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { LARGEST_CLOCK_FAULT } from '../../../common/believableTime.ts';
import { isOnRelay } from '../../../common/network/askRelays.ts';
import { ConnectStatus } from '../../../common/network/ConnectStatus.ts';
import { isLateChange, LONGEST_CHANGE, lateChange } from '../../../common/network/lateChange.ts';
import { RelayKind } from '../../../common/network/RelayKind.ts';
import type { Repetition } from '../../../common/thread/Repetition.ts';
import { Turns } from '../../../common/thread/Turns.ts';
import type { GroupJournal } from '../conversation/GroupJournal.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

const LONGEST_CATCH_UP = 10_000;
/** In milliseconds. Without a network people soon hear that their change goes later. */
const LONGEST_CONNECTING = 3000;
/**
 * How many invitations are sent at once. Those of a large group have 55 kilobytes each: sent all together over a slow
 * network, most would count as unanswered, and be sent again.
 */
const MOST_WELCOMES = 4;
/** A relay that says so may take the same event later. */
export const FOR_THE_MOMENT = /^(rate-limited|error):/;

/** Somebody whose invitation the relay did not take, and why. */
export interface RefusedWelcome {
  member: string;
  message: string;
}

type Preparation = (mlsGroupId: Uint8Array) => Promise<void>;

/** Sends what keeps a group together: changes and invitations. Each is kept until the relay has answered. */
export class GroupOutbox {
  private readonly turns = new Turns();
  private readonly welcomeTurns = new Turns(MOST_WELCOMES);
  private readonly unanswered = new Set<string>();
  private readonly repetition: Repetition;
  /** Whether everything has been read that the groups sent before this connection. */
  private isUpToDate = false;
  private readonly waiting = new Set<(isUpToDate: boolean) => void>();

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly hasCaughtUp: (group: GroupDBISAR) => boolean,
  ) {
    const { connect, relay, work } = parts.circle;
    work.signal.addEventListener('abort', () => {
      for (const goOn of this.waiting) goOn(false);
    });
    this.repetition = work.repeating(() => {
      this.sendSoon(...this.unanswered);
      this.unanswered.clear();
    });
    connect.addConnectStatusListener((changed, status) => {
      if (changed === relay && status !== ConnectStatus.open) this.isUpToDate = false;
    });
  }

  /** Call it when all that was missed has been read. Then this device also does what others have left undone. */
  caughtUp(): void {
    const { circle, records } = this.parts;
    this.isUpToDate = true;
    for (const goOn of this.waiting) goOn(true);
    this.waiting.clear();
    this.changeSoon([...records.myGroups.keys()], (id) => circle.engine.removeDeparted(id));
  }

  /** Sends what waits for these groups. */
  sendSoon(...privateGroupIds: string[]): void {
    this.changeSoon(privateGroupIds, async () => {});
  }

  /**
   * Removes people who have left, and sends what waits. Then they are out of the group, unless the relay refuses it. Returns
   * whose invitation was refused.
   */
  sendChanges(privateGroupId: string): Promise<RefusedWelcome[]> {
    const { engine } = this.parts.circle;
    return this.tryToChange(privateGroupId, (mlsGroupId) => engine.removeDeparted(mlsGroupId));
  }

  /**
   * Lets `prepare` change the group, and sends the change. Returns who could not be invited. Fails with the relay's reason
   * when it is refused, and with `lateChange` when there is no answer soon: then the change goes on by itself, as late
   * invitations do. Behind another change that has no answer, this one fails and is not made.
   */
  async change(privateGroupId: string, prepare: () => Promise<unknown>): Promise<RefusedWelcome[]> {
    const busy = new Failure('BusyGroupError', 'The last change of this group has no answer yet');
    let hasBegun = false;
    let isTooLate = false;
    const changing = this.changeInTurn(privateGroupId, async () => {
      if (isTooLate) throw busy;
      hasBegun = true;
      await prepare();
    });
    try {
      const refused = await inTime(this.parts.circle.work.track(changing), LONGEST_CHANGE);
      if (refused) return refused;
    } catch (error) {
      if (isLateChange(error)) this.noteLate(privateGroupId);
      throw error;
    }
    isTooLate = true;
    if (!hasBegun) throw busy;
    return this.goOnLater(privateGroupId, changing);
  }

  /**
   * Removes people whose welcome was refused: they could read nothing. If the relay refuses that, too, their welcome goes out
   * again with the next change or connection. A chat of two stays and says who is missing.
   */
  async takeOut(privateGroupId: string, refused: RefusedWelcome[]): Promise<void> {
    const { isDirectMessage, mlsGroupId } = this.parts.records.get(privateGroupId) ?? {};
    if (!refused.length || isDirectMessage || !mlsGroupId) return;
    const members = refused.map(({ member }) => member);
    const { engine } = this.parts.circle;
    const removing = this.turns.run(privateGroupId, async () => {
      await engine.removeMembers(mlsGroupId, members);
      await this.sendAll(privateGroupId, refused);
    });
    try {
      await removing;
    } catch (error) {
      this.report(error);
      if (!isLateChange(error)) return;
    }
    for (const member of members) await engine.finishWelcome(mlsGroupId, member);
    this.journal.addNotice(privateGroupId, { kind: 'notInvited', people: members });
  }

  /** Waits until this device has read all that was missed. Fails with `lateChange` when that takes long. */
  async catchUp(): Promise<void> {
    const { connect, relay } = this.parts.circle;
    const catchingUp = new Promise<boolean>((resolve) => this.waiting.add(resolve));
    const isOpen = connect.relays([RelayKind.circleRelay]).includes(relay);
    const patience = isOpen ? LONGEST_CATCH_UP : LONGEST_CONNECTING;
    if (!(await inTime(catchingUp, patience))) throw lateChange();
  }

  /** Lets a change go on by itself. Fails with `lateChange`, unless only invitations are still on their way. */
  private async goOnLater(
    privateGroupId: string,
    changing: Promise<RefusedWelcome[]>,
  ): Promise<RefusedWelcome[]> {
    const { engine, work } = this.parts.circle;
    this.noteLate(privateGroupId);
    const following = this.follow(privateGroupId, changing);
    const finishing = following.then(() => this.sendKeyPackages(privateGroupId));
    work.start('Changing a group', finishing);
    const mlsGroupId = this.parts.records.get(privateGroupId)?.mlsGroupId;
    const { commit } = mlsGroupId ? await engine.getUnsent(mlsGroupId) : {};
    if (commit) throw lateChange();
    return [];
  }

  private noteLate(privateGroupId: string): void {
    const { records } = this.parts;
    const isThere = records.checkInMyGroupList(privateGroupId); // the user may have deleted the group meanwhile
    if (isThere) records.syncGroupToDB(privateGroupId, { hasLateChange: true });
  }

  private changeInTurn(
    privateGroupId: string,
    prepare: () => Promise<unknown>,
  ): Promise<RefusedWelcome[]> {
    return this.turns.run(privateGroupId, async () => {
      await prepare();
      return this.sendAll(privateGroupId);
    });
  }

  /** For a change that nobody waits for. If the user has read that it goes later, the chat says when it is refused. */
  private async follow(privateGroupId: string, changing: Promise<RefusedWelcome[]>): Promise<void> {
    const { circle, records } = this.parts;
    let isRefused = false;
    try {
      await this.takeOut(privateGroupId, await changing);
    } catch (error) {
      this.report(error);
      if (isLateChange(error) || circle.work.signal.aborted) return;
      isRefused = true;
    }
    if (!records.get(privateGroupId)?.hasLateChange) return;
    records.syncGroupToDB(privateGroupId, { hasLateChange: false });
    if (isRefused) this.journal.addNotice(privateGroupId, { kind: 'notChanged' });
  }

  private changeSoon(privateGroupIds: string[], prepare: Preparation): void {
    const { work } = this.parts.circle;
    const sendAll = async () => {
      for (const id of privateGroupIds) {
        if (work.signal.aborted) return;
        await this.tryToChange(id, prepare);
        await this.sendKeyPackages(id);
      }
    };
    work.start('Sending changes of groups', sendAll());
  }

  private async tryToChange(
    privateGroupId: string,
    prepare: Preparation,
  ): Promise<RefusedWelcome[]> {
    const mlsGroupId = this.parts.records.get(privateGroupId)?.mlsGroupId;
    if (!mlsGroupId) return [];
    const changing = this.changeInTurn(privateGroupId, () => prepare(mlsGroupId));
    await this.follow(privateGroupId, changing);
    return changing.catch(() => []); // `follow` has told why
  }

  private readonly report = (error: unknown): void => {
    if (!this.parts.circle.work.signal.aborted) console.error(error);
  };

  /** Call it after adding somebody: see `GroupKeyPackages`. */
  async sendKeyPackages(privateGroupId: string): Promise<void> {
    const sending = () => this.sendKeyPackageEventToMLSGroup(privateGroupId);
    await this.turns.run(privateGroupId, sending).catch(this.report);
  }

  /** Sends the user's key package to the group. If the relay refuses it, it goes out again with the next connection. */
  private async sendKeyPackageEventToMLSGroup(privateGroupId: string): Promise<void> {
    const { circle, groupKeyPackages, records } = this.parts;
    const group = records.get(privateGroupId);
    if (!group?.mlsGroupId) return;
    const { hasSentKeyPackage, isDirectMessage, owesKeyPackage } = group;
    if (!owesKeyPackage && (isDirectMessage || hasSentKeyPackage)) return;
    // Whoever was added since the user's invitation can read only what is written after that change.
    if (!isDirectMessage && !this.hasCaughtUp(group)) return;
    for (const keyPackages of await groupKeyPackages.eventsFor(group)) {
      const { event } = await circle.engine.createMessageForGroup(group.mlsGroupId, keyPackages);
      const refusal = await this.publish(event).catch(() => {
        this.repeatLater(privateGroupId);
        return 'without an answer';
      });
      if (refusal) return;
    }
    if (records.get(privateGroupId)?.epoch === group.epoch)
      records.syncGroupToDB(privateGroupId, { owesKeyPackage: false, hasSentKeyPackage: true });
  }

  /** Returns why the relay refuses the event, or nothing when the relay has it. Fails without an answer. */
  private async publish(event: Event): Promise<Error | undefined> {
    const { connect, relay } = this.parts.circle;
    const result = await connect.sendEvent(event, { toRelays: [relay] });
    if (result.status) return undefined;
    if (result.isUnanswered) throw failureOf(result);
    // An earlier try may have reached the relay.
    return (await isOnRelay(connect, event.id, relay)) ? undefined : failureOf(result);
  }

  /** Returns whose welcome was refused, `before` included: theirs are not sent again. */
  private async sendAll(
    privateGroupId: string,
    before: readonly RefusedWelcome[] = [],
  ): Promise<RefusedWelcome[]> {
    const { engine } = this.parts.circle;
    const refused = [...before];
    for (;;) {
      const mlsGroupId = this.parts.records.get(privateGroupId)?.mlsGroupId;
      if (!mlsGroupId) return refused;
      const { commit, welcomes } = await engine.getUnsent(mlsGroupId);
      const isRefused = (person: string) => refused.some(({ member }) => member === person);
      const next = welcomes.filter(({ member_pubkey }) => !isRefused(member_pubkey));
      refused.push(...(await this.sendWelcomes(privateGroupId, mlsGroupId, next)));
      if (!commit) return refused;
      // A change that was made without knowing the last ones of others could undo them. It waits, and is made anew.
      if (!this.isUpToDate) {
        await this.catchUp();
        continue;
      }
      const refusal = await this.publish(commit).catch(() => {
        this.repeatLater(privateGroupId);
        throw lateChange();
      });
      await this.journal.follow(privateGroupId, (alongside) =>
        engine.finishCommit(mlsGroupId, commit, !refusal, alongside),
      );
      if (refusal) throw refusal;
    }
  }

  private async sendWelcomes(
    privateGroupId: string,
    mlsGroupId: Uint8Array,
    welcomes: Unsent['welcomes'],
  ): Promise<RefusedWelcome[]> {
    const { circle, records } = this.parts;
    const { isDirectMessage } = records.get(privateGroupId) ?? {};
    const refused: RefusedWelcome[] = [];
    let isRelayBusy = false;
    const send = async ({ member_pubkey: member, welcome_message }: Unsent['welcomes'][number]) => {
      if (isRelayBusy) return this.repeatLater(privateGroupId);
      const result = await this.sendWelcome(member, welcome_message).catch(console.error);
      if (!result) return this.repeatLater(privateGroupId);
      if (result.isUnanswered || FOR_THE_MOMENT.test(result.message)) {
        isRelayBusy = true;
        return this.repeatLater(privateGroupId);
      }
      const { status, message } = result;
      if (status) await circle.engine.finishWelcome(mlsGroupId, member);
      else refused.push({ member, message });
      if (isDirectMessage) this.noteInvitation(privateGroupId, member, !status);
    };
    await Promise.all(
      welcomes.map((welcome) => this.welcomeTurns.run(undefined, () => send(welcome))),
    );
    return refused;
  }

  /** A chat of two says once that the other one could not be invited, however often that is tried again. */
  private noteInvitation(privateGroupId: string, member: string, isNotInvited: boolean): void {
    const { records } = this.parts;
    const isKnown = records.get(privateGroupId)?.isNotInvited === isNotInvited;
    if (isKnown || !records.checkInMyGroupList(privateGroupId)) return;
    records.syncGroupToDB(privateGroupId, { isNotInvited });
    if (isNotInvited)
      this.journal.addNotice(privateGroupId, { kind: 'notInvited', people: [member] });
  }

  /** Sealed, so that the invited know for certain who invites them. */
  private async sendWelcome(receiver: string, welcome: Uint8Array): Promise<OKEvent> {
    const { connect, needs, relay, signer } = this.parts.circle;
    const event = Nip104.encodeWelcomeEvent({ welcome, relays: [relay] }, signer);
    // Some relays delete what is older than a day. A time in the future, from a wrong clock, they would refuse.
    const createdAt = currentUnixTimestampSeconds() - LARGEST_CLOCK_FAULT;
    const wrap = await Nip17.encode(event, { receiver, createdAt }, signer, needs.nostr);
    const answer = await connect.sendEvent(wrap, { toRelays: [relay] });
    if (answer.status) this.parts.notifications.wake([receiver]);
    return answer;
  }

  private repeatLater(privateGroupId: string): void {
    this.unanswered.add(privateGroupId);
    this.repetition.soon();
  }
}
