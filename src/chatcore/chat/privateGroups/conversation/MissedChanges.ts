import type { ProcessAnswer } from '../../../../mls/MlsEngine.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Followed } from '../../../common/network/catchUp/Followed.ts';
import { adminsOf, type GroupDBISAR } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

/** In seconds. A change that is only late comes sooner: relays have it before all messages that follow it. */
const PATIENCE = 60;
/** In seconds. A change keeps its date while it waits on its author's phone for a network. */
const LONGEST_WAY = 7 * 86_400;

/**
 * Finds groups of which the device has missed a change for good, since the relay has deleted it. What the others write
 * from then on can't be read until an admin invites the user again.
 */
export class MissedChanges {
  private readonly askedAgain = new Set<string>();
  private readonly lookLater: () => void;

  constructor(
    private readonly parts: GroupParts,
    private readonly feed: Followed,
  ) {
    this.lookLater = parts.circle.work.later(() => this.look(), PATIENCE * 1000);
  }

  /** Takes what the engine has said of events. Asks the relay once for a change that came with an old date. */
  follow({ groupId }: GroupDBISAR, answers: readonly ProcessAnswer[]): void {
    for (const { created_at, missed_since } of answers) {
      if (missed_since === undefined) continue;
      if (!this.askedAgain.has(groupId))
        this.feed.askAgain(groupId, Math.max(missed_since, created_at - LONGEST_WAY));
      this.askedAgain.add(groupId);
      this.lookLater();
    }
  }

  /** Call it when all groups have caught up. */
  look(): void {
    const { records } = this.parts;
    const longAgo = currentUnixTimestampSeconds() - PATIENCE;
    for (const { value: group } of records.myGroups.values()) {
      const { groupId, privateGroupId, unreadableSince } = group;
      if (!this.isInDoubt(group) || !this.feed.hasCaughtUp(groupId)) continue;
      if (unreadableSince > longAgo) this.lookLater();
      else records.syncGroupToDB(privateGroupId, { isLeftBehind: true });
    }
  }

  /** An admin can't be invited again, nor one of two: the next change that they make brings all together again. */
  private isInDoubt(group: GroupDBISAR): boolean {
    const { isDirectMessage, isLeftBehind, unreadableSince } = group;
    const isAdmin = adminsOf(group).includes(this.parts.account.currentPubKey);
    return unreadableSince > 0 && !isLeftBehind && !isDirectMessage && !isAdmin;
  }
}
