import { Nip51 } from '../../nostr/codecs/lists/Nip51.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import { MUTED_PEOPLE } from '../../nostr/signedKinds.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import type { Account } from './Account.ts';

const muteList = { kind: MUTED_PEOPLE, dated: 'lastBlockListUpdatedTime' } as const;

/**
 * The people whom the signed-in user has blocked. The list is in the user's own record, and counts whatever relays answer.
 */
export class BlockList {
  /** People who are no longer blocked. A list from another app may still name them. */
  private readonly unblocked = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  /** Publishes what was changed in earlier stays and no relay has taken. */
  publishRest(): void {
    if (this.account.me.isBlockListUnpublished) this.publishSoon();
  }

  /**
   * Messages of blocked people are dropped by `Messages.addMessage`. Ask here where people can do more than write, such as
   * invite or react.
   */
  inBlockList(pubKey: string): boolean {
    return this.account.me.blockedList.includes(pubKey);
  }

  async addToBlockList(pubKey: string): Promise<OKEvent> {
    const { currentPubKey, me } = this.account;
    const refused = (message: string) => ({ eventId: pubKey, status: false, message });
    if (pubKey === currentPubKey) return refused('can not block self');
    if (this.inBlockList(pubKey)) return refused('blockPubkey already exit');
    this.unblocked.delete(pubKey);
    await this.change([...me.blockedList, pubKey]);
    return { eventId: pubKey, status: true, message: 'block success' };
  }

  async removeBlockList(pubKeys: string[]): Promise<OKEvent> {
    if (!this.account.me.blockedList.length)
      return { eventId: '', status: false, message: 'blockList empty' };
    for (const pubKey of pubKeys) this.unblocked.add(pubKey);
    await this.change(this.withoutUnblocked());
    return { eventId: pubKeys.join(), status: true, message: 'remove block success' };
  }

  private async change(blockedList: string[]): Promise<void> {
    await this.account.syncMe({ blockedList, isBlockListUnpublished: true });
    this.publishSoon();
  }

  private withoutUnblocked(): string[] {
    return this.account.me.blockedList.filter((pubKey) => !this.unblocked.has(pubKey));
  }

  /** Publishes the list for the user's other apps. Only they can read it. */
  private publishSoon(): void {
    const { needs, work } = this.circle;
    if (needs.operator.extendedFeatures) work.start('Publishing who is blocked', this.publish());
  }

  private async publish(): Promise<void> {
    const { account, circle } = this;
    let published: readonly string[] | undefined;
    const { status } = await account.lists.publish(muteList, async (createdAt, last) => {
      const me = await account.syncMe({ blockedList: this.withoutUnblocked() });
      const { blockedList, blockedHashTags, blockedThreads, blockedWords } = me;
      published = blockedList;
      if (last) {
        const change = { last, people: blockedList, createdAt };
        return Nip51.changeMutePeople(change, circle.signer);
      }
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
    // Somebody may have been blocked meanwhile.
    if (status && account.me.blockedList === published)
      await account.syncMe({ isBlockListUnpublished: false });
  }
}
