import { inTime } from '../../../../platform/threads/inTime.ts';
import { MessageDBISAR } from '../../messages/MessageDBISAR.ts';
import { adminsOf, type GroupDBISAR, otherPubkey } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';
import type { KeyPackageDBISAR } from '../keyPackages/KeyPackageDBISAR.ts';

/** In milliseconds. */
const LONGEST_SEARCH = 2000;
/** In seconds. */
const ONE_HOUR = 3600;

/**
 * The chats that the user has with one other person. There may be several, since a chat stays on the phones that it began
 * on: somebody with a new phone needs a new chat, and somebody with a laptop has one there, too. What the user writes has
 * to be read, so the chat counts that is on the phone on which the other one was last heard of.
 */
export class ChatsOfTwo {
  constructor(private readonly parts: GroupParts) {}

  /**
   * Returns the chat where the user writes to somebody. It may still wait for one of the two. Returns nothing when a new
   * one is to begin: there is none, or a new key package has come since.
   */
  async find(pubKey: string): Promise<GroupDBISAR | undefined> {
    // Whoever has invited the user a moment ago has no new phone: the two show each other their codes.
    const invitation = this.chatsWith(pubKey).find((chat) => this.isNewInvitation(chat));
    if (invitation) return invitation;
    const keyPackage = await this.findNewKeyPackage(pubKey);
    // A link is a wish to write to that phone. Any other key package may be that of a laptop.
    if (keyPackage && (!keyPackage.eventId || this.isNews(keyPackage))) return undefined;
    return newestOnLastPhone(this.chatsWith(pubKey));
  }

  /** Returns whether there is a chat with somebody, or an invitation into one. */
  hasAny(pubKey: string): boolean {
    return this.chatsWith(pubKey).length > 0;
  }

  /**
   * Returns whether the other one in a chat of two seems to have a new phone, and has not been heard of since. They may
   * never read what is written in this chat.
   */
  async hasNewPhone(group: GroupDBISAR): Promise<boolean> {
    if (this.isNewInvitation(group)) return false;
    const pubKey = otherPubkey(group, this.parts.account.currentPubKey);
    const keyPackage = await this.findNewKeyPackage(pubKey);
    if (keyPackage && this.isNews(keyPackage)) return true;
    const next = newestOnLastPhone(this.chatsWith(pubKey));
    if (!next || next.privateGroupId === group.privateGroupId) return false;
    // The user may have written to the new phone already, and waits for an answer. Or it has invited the user.
    const hasJoined = this.parts.records.checkInMyGroupList(next.privateGroupId);
    return next.isUnanswered || (!hasJoined && !group.isUnanswered);
  }

  /**
   * Returns the admin of a group if they seem to have a new phone: since they were last heard of in the group, they have
   * begun a chat with the user there. The group is not on that phone.
   */
  async findAdminOnNewPhone(group: GroupDBISAR): Promise<string | undefined> {
    const [admin = ''] = adminsOf(group);
    const chats = this.joinedWith(admin);
    const newest = newestOnLastPhone(chats);
    if (!newest || chats.every(({ otherPhone }) => otherPhone === newest.otherPhone)) return;
    const [last] = await this.parts.circle.database.find(
      MessageDBISAR,
      'WHERE groupId = ? AND sender = ? ORDER BY createTime DESC LIMIT 1',
      [group.privateGroupId, admin],
    );
    const heardTime = Math.max(group.welcomeTime, last?.createTime ?? 0);
    return beginningOf(newest) > heardTime ? admin : undefined;
  }

  /**
   * Returns the chat in which the two go on, if it is not this one. Both have joined it. When the other one writes here
   * again, this one counts again.
   */
  findNewer(group: GroupDBISAR): GroupDBISAR | undefined {
    if (!group.isDirectMessage) return undefined;
    const other = otherPubkey(group, this.parts.account.currentPubKey);
    const newest = newestOnLastPhone(this.joinedWith(other));
    if (!newest || newest.privateGroupId === group.privateGroupId) return undefined;
    // By this device's clock, since the other one's may have been ahead when they began that chat.
    const isBegunSince = group.updateTime > newest.updateTime;
    // The other one may have a new phone, and has not joined this chat there yet.
    const isNext = group.isUnanswered && (isBegunSince || isLater(group, newest));
    return isNext ? undefined : newest;
  }

  /** Returns the chats that both have joined. */
  joinedWith(pubKey: string): GroupDBISAR[] {
    return this.chatsWith(pubKey).filter(
      ({ isUnanswered, privateGroupId }) =>
        !isUnanswered && this.parts.records.checkInMyGroupList(privateGroupId),
    );
  }

  private isNewInvitation({ heardTime, privateGroupId }: GroupDBISAR): boolean {
    const isRecent = heardTime > Date.now() - ONE_HOUR * 1000;
    return isRecent && !this.parts.records.checkInMyGroupList(privateGroupId);
  }

  /** Whether the key package has come since its owner was last heard of in a chat of two. */
  private isNews({ createTime, ownerPubkey }: KeyPackageDBISAR): boolean {
    return createTime * 1000 > Math.max(0, ...this.chatsWith(ownerPubkey).map(lastHeard));
  }

  /** Returns one with which the next chat begins. Only hosted circles keep key packages for everybody. */
  private async findNewKeyPackage(pubKey: string): Promise<KeyPackageDBISAR | undefined> {
    const { circle, keyPackages } = this.parts;
    if (circle.isHosted) {
      const search = keyPackages.searchAndStoreKeyPackages(pubKey).catch(console.error);
      await inTime(search, LONGEST_SEARCH);
    }
    return keyPackages.store.findForNextChat(pubKey);
  }

  /** Returns also chats that the user is only invited to, but none that they are leaving. */
  private chatsWith(pubKey: string): GroupDBISAR[] {
    const { account, records } = this.parts;
    const me = account.currentPubKey;
    if (pubKey === me) return [];
    return [...records.groups.values()]
      .map(({ value }) => value)
      .filter(({ isDirectMessage, isLeaving }) => isDirectMessage && !isLeaving)
      .filter(({ members }) => members.includes(pubKey) && members.includes(me));
  }
}

/**
 * Returns the chat on the phone on which the other one was last heard of. If there are several, it is the one that began
 * last: their phone has the same ones, and chooses it, too.
 */
function newestOnLastPhone(chats: GroupDBISAR[]): GroupDBISAR | undefined {
  const [last] = [...chats].sort(
    (one, other) => lastHeard(other) - lastHeard(one) || (isLater(one, other) ? -1 : 1),
  );
  const [newest] = chats
    .filter((chat) => chat === last || (chat.otherPhone && chat.otherPhone === last?.otherPhone))
    .sort((one, other) => (isLater(one, other) ? -1 : 1));
  return newest;
}

/** Whether the first of two chats with somebody is the later one. Both phones come to the same result. */
function isLater(one: GroupDBISAR, other: GroupDBISAR): boolean {
  const difference = beginningOf(one) - beginningOf(other);
  return difference ? difference > 0 : one.privateGroupId > other.privateGroupId;
}

/** Returns when the other one was last heard of in a chat of two, in milliseconds. Earlier versions did not note it. */
function lastHeard(group: GroupDBISAR): number {
  return group.heardTime || (group.isUnanswered ? 0 : beginningOf(group) * 1000);
}

/**
 * Returns when a chat began. The inviter's clock may have been far ahead, and their next phone's is not. In earlier
 * versions the inviter's own record has no `welcomeTime`.
 */
function beginningOf({ welcomeTime, updateTime }: GroupDBISAR): number {
  return Math.min(welcomeTime || updateTime, updateTime + ONE_HOUR);
}
