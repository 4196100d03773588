import { Nip57 } from '../../nostr/codecs/notes/Nip57.ts';
import type { Event } from '../../nostr/Event.ts';
import { trace } from '../../nostr/trace.ts';
import type { Account } from '../account/Account.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { LightningServices } from './LightningServices.ts';
import { type ZapRecordsDBISAR, zapReceiptToZapRecordsDB } from './ZapRecordsDBISAR.ts';

/** Finds out which receipts stand for a payment: anybody can publish one. */
export class ZapReceipts {
  private readonly services: LightningServices;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    this.services = new LightningServices(circle, account);
  }

  /** Returns nothing when the receipt does not count. Fails when that cannot be found out now. */
  async read(event: Event): Promise<ZapRecordsDBISAR | undefined> {
    const receipt = await Nip57.getZapReceipt(event, this.circle.needs.nostr);
    const { recipient, sender = '', zapper } = receipt;
    const { blockList, currentPubKey } = this.account;
    // Receipts of other people are dropped: with them anybody could make the app ask any server.
    const concernsUser = [recipient, sender].includes(currentPubKey);
    if (!concernsUser) trace('dropped', event, 'the money is not for the user, nor from them');
    else if (blockList.inBlockList(sender)) trace('dropped', event, 'its payer is blocked');
    else if (await this.services.speaksFor(recipient, zapper))
      return zapReceiptToZapRecordsDB(receipt);
    else trace('dropped', event, 'somebody else has signed the receipt');
    return undefined;
  }
}
