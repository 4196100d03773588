import { inTime } from '../../../../platform/threads/inTime.ts';
import { isPaidRelay } from '../../../circle/hosted/isPaidRelay.ts';
import { type GroupDBISAR, isLater, otherPubkey } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

const PATIENCE = 2000;

/**
 * The chats that the user has with one other person. There may be several: a chat stays on the phones that it began on,
 * so whoever has a new phone needs a new chat.
 */
export class ChatsOfTwo {
  constructor(private readonly parts: GroupParts) {}

  /**
   * Returns the chat where the user writes to somebody: the newest that the other one has joined, or else the one that
   * waits for them. Returns nothing when a new one is to begin: there is none, or a new key package has come since.
   */
  async find(pubKey: string): Promise<GroupDBISAR | undefined> {
    const { circle, keyPackages } = this.parts;
    if (isPaidRelay(circle.relay, circle.needs.operator))
      await inTime(keyPackages.searchAndStoreKeyPackages(pubKey).catch(console.error), PATIENCE);
    if (await this.parts.keyPackages.store.findForNextChat(pubKey)) return undefined;
    const chats = this.chatsWith(pubKey);
    return chats.find(({ isUnanswered }) => !isUnanswered) ?? chats[0];
  }

  /** Returns the chat that has taken the place of this one: it is newer, and both have joined it. */
  findNewer(group: GroupDBISAR): GroupDBISAR | undefined {
    const { account, records } = this.parts;
    if (!group.isDirectMessage) return undefined;
    const newest = this.chatsWith(otherPubkey(group, account.currentPubKey)).find(
      ({ isUnanswered, privateGroupId }) =>
        !isUnanswered && records.checkInMyGroupList(privateGroupId),
    );
    return newest && isLater(newest, group) ? newest : undefined;
  }

  /** Returns the newest first, also chats that the user is only invited to. */
  private chatsWith(pubKey: string): GroupDBISAR[] {
    const { account, records } = this.parts;
    const me = account.currentPubKey;
    if (pubKey === me) return [];
    return [...records.groups.values()]
      .map(({ value }) => value)
      .filter(({ isDirectMessage }) => isDirectMessage)
      .filter(({ members }) => members.includes(pubKey) && members.includes(me))
      .sort((one, other) => (isLater(one, other) ? -1 : 1));
  }
}
