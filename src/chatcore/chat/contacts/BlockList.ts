import { Nip51 } from '../../../nostr/codecs/lists/Nip51.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { MUTED_PEOPLE } from '../../../nostr/signedKinds.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';

const muteList = { kind: MUTED_PEOPLE, dated: 'lastBlockListUpdatedTime' } as const;

/** Whom the signed-in user does not want to hear. It stands in their own record, and counts whatever relays answer. */
export class BlockList {
  /** A list from another app may still name them. */
  private readonly unblocked = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  inBlockList(pubKey: string): boolean {
    return this.account.me.blockedList.includes(pubKey);
  }

  async addToBlockList(pubKey: string): Promise<OKEvent> {
    const { currentPubKey, me } = this.account;
    const refused = (message: string) => ({ eventId: pubKey, status: false, message });
    if (pubKey === currentPubKey) return refused('can not block self');
    if (this.inBlockList(pubKey)) return refused('blockPubkey already exit');
    this.unblocked.delete(pubKey);
    await this.account.syncMe({ blockedList: [...me.blockedList, pubKey] });
    this.publishSoon();
    return { eventId: pubKey, status: true, message: 'block success' };
  }

  async removeBlockList(pubKeys: string[]): Promise<OKEvent> {
    if (!this.account.me.blockedList.length)
      return { eventId: '', status: false, message: 'blockList empty' };
    for (const pubKey of pubKeys) this.unblocked.add(pubKey);
    await this.forgetUnblocked();
    this.publishSoon();
    return { eventId: pubKeys.join(), status: true, message: 'remove block success' };
  }

  private async forgetUnblocked(): Promise<void> {
    const { blockedList } = this.account.me;
    await this.account.syncMe({
      blockedList: blockedList.filter((pubKey) => !this.unblocked.has(pubKey)),
    });
  }

  /** For the user's other apps. Only they can read whom it names. */
  private publishSoon(): void {
    const { needs, work } = this.circle;
    if (needs.operator.extendedFeatures) work.start('Publishing who is blocked', this.publish());
  }

  private async publish(): Promise<void> {
    const { account, circle } = this;
    await account.lists.publish(muteList, async (createdAt) => {
      await this.forgetUnblocked();
      const { blockedList, blockedHashTags, blockedThreads, blockedWords } = account.me;
      const list = {
        publicPeople: [],
        privatePeople: blockedList.map((pubkey) => ({ pubkey })),
        hashTags: blockedHashTags,
        threads: blockedThreads,
        words: blockedWords,
        createdAt,
      };
      return Nip51.createMutePeople(list, circle.signer);
    });
  }
}
