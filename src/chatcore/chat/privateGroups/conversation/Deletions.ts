import { Nip9 } from '../../../../nostr/codecs/notes/Nip9.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import type { Repetition } from '../../../common/thread/Repetition.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import { FOR_THE_MOMENT, type GroupOutbox } from '../membership/GroupOutbox.ts';
import type { GroupInbox } from './GroupInbox.ts';
import type { GroupJournal } from './GroupJournal.ts';

/** In milliseconds. Then people read that their deletion goes later. */
const LONGEST_WAIT = 3000;

/** Tells groups which messages the user has deleted for all members. Each deletion is kept until the relay has answered. */
export class Deletions {
  /** Those that are just being told, as they are stored. */
  private readonly underWay = new Set<string>();
  private readonly repetition: Repetition;

  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly inbox: GroupInbox,
    private readonly outbox: GroupOutbox,
  ) {
    this.repetition = parts.circle.work.repeating(() => this.tellLate());
  }

  /** Returns what the relay says, or nothing when the deletion has to wait: then it goes later by itself. */
  async tell(privateGroupId: string, deletion: Event): Promise<OKEvent | undefined> {
    const { work } = this.parts.circle;
    const telling = work.track(this.tryToTell(privateGroupId, deletion));
    const answer = await inTime(telling, LONGEST_WAIT);
    if (!answer) work.start('Deleting for others', this.followLate(privateGroupId, telling));
    return answer;
  }

  /** Call it when all that was missed has been read. */
  tellLate(): void {
    const { circle, records } = this.parts;
    for (const { value: group } of records.myGroups.values())
      if (group.deletions.length) circle.work.start('Deleting for others', this.tellAll(group));
  }

  /** The messages are gone here. If the relay refuses to delete them for others, the chat says so. */
  private async followLate(
    privateGroupId: string,
    telling: Promise<OKEvent | undefined>,
  ): Promise<void> {
    const answer = await telling;
    if (answer && !answer.status) this.journal.addNotice(privateGroupId, { kind: 'notDeleted' });
  }

  private async tryToTell(privateGroupId: string, deletion: Event): Promise<OKEvent | undefined> {
    const json = JSON.stringify(Event.toJson(deletion));
    this.underWay.add(json);
    try {
      this.keep(privateGroupId, json, true);
      await this.parts.circle.database.flush();
      const answer = await this.send(privateGroupId, deletion);
      if (answer) this.keep(privateGroupId, json, false);
      else this.repetition.soon();
      return answer;
    } finally {
      this.underWay.delete(json);
    }
  }

  private async tellAll({ deletions, privateGroupId }: GroupDBISAR): Promise<void> {
    for (const json of deletions) {
      if (this.underWay.has(json)) continue;
      const deletion = Event.fromJson(JSON.parse(json));
      // The messages are still here if the app was closed right after the tap.
      await this.parts.messages.deleteMessagesFromDB(Nip9.tagsToList(deletion.tags));
      await this.followLate(privateGroupId, this.tryToTell(privateGroupId, deletion));
    }
  }

  private async send(privateGroupId: string, deletion: Event): Promise<OKEvent | undefined> {
    const { circle, records } = this.parts;
    const { connect, engine, relay } = circle;
    const group = records.getPrivateGroupNotifier(privateGroupId).value;
    try {
      // Others may not be able to read what is encrypted before all changes of the group are known.
      if (!this.inbox.hasCaughtUp(group)) await this.outbox.catchUp();
    } catch {
      return undefined;
    }
    const { mlsGroupId } = group;
    if (!mlsGroupId) return undefined;
    const { event } = await engine.createMessageForGroup(mlsGroupId, deletion);
    const answer = await connect.sendEvent(event, { toRelays: [relay], isForNow: true });
    return answer.isUnanswered || FOR_THE_MOMENT.test(answer.message) ? undefined : answer;
  }

  private keep(privateGroupId: string, json: string, isWaiting: boolean): void {
    const { records } = this.parts;
    if (!records.checkInMyGroupList(privateGroupId)) return; // the user has left meanwhile
    const { deletions } = records.getPrivateGroupNotifier(privateGroupId).value;
    if (deletions.includes(json) === isWaiting) return;
    const others = deletions.filter((one) => one !== json);
    records.syncGroupToDB(privateGroupId, { deletions: isWaiting ? [...others, json] : others });
  }
}
