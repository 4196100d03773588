import type { OKEvent } from '../../../nostr/OKEvent.ts';
import type { Account } from '../../account/Account.ts';

/** Whom the signed-in user does not want to hear. It stands in their own record. */
export class BlockList {
  constructor(private readonly account: Account) {}

  inBlockList(pubKey: string): boolean {
    return this.account.me.blockedList.includes(pubKey);
  }

  async addToBlockList(pubKey: string): Promise<OKEvent> {
    const { currentPubKey, me } = this.account;
    const refused = (message: string) => ({ eventId: pubKey, status: false, message });
    if (pubKey === currentPubKey) return refused('can not block self');
    if (this.inBlockList(pubKey)) return refused('blockPubkey already exit');
    await this.account.syncMe({ blockedList: [...me.blockedList, pubKey] });
    return { eventId: pubKey, status: true, message: 'block success' };
  }

  async removeBlockList(pubKeys: string[]): Promise<OKEvent> {
    const { blockedList } = this.account.me;
    if (!blockedList.length) return { eventId: '', status: false, message: 'blockList empty' };
    await this.account.syncMe({ blockedList: blockedList.filter((key) => !pubKeys.includes(key)) });
    return { eventId: pubKeys.join(), status: true, message: 'remove block success' };
  }
}
