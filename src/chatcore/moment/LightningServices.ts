import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import type { Account } from '../account/Account.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { Records } from '../common/database/Records.ts';
import { put } from '../common/database/recordType.ts';
import { askLightningService } from './askLightningService.ts';
import { ZapsDBISAR } from './ZapsDBISAR.ts';

/** Finds out who takes money for somebody, and may publish receipts for it. Anybody can publish one. */
export class LightningServices {
  private readonly known: Records<typeof ZapsDBISAR.fields>;
  /** By a person's key, the key that signs their receipts. Each is asked for once, since anybody can cause the question. */
  private readonly signers = new Map<string, Promise<string | undefined>>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    this.known = new Records(circle.database, ZapsDBISAR);
  }

  /** Whether `signer` may say that `recipient` has got money. Fails when that cannot be found out now. */
  async speaksFor(recipient: string, signer: string): Promise<boolean> {
    const address = await this.addressOf(recipient);
    if (!address) return false;
    if ((await this.known.get(address))?.nostrPubkey === signer) return true;
    const asking = this.signers.get(recipient) ?? this.findSigner(recipient);
    this.signers.set(recipient, asking);
    try {
      return (await asking) === signer;
    } catch (error) {
      this.signers.delete(recipient);
      throw error;
    }
  }

  private async findSigner(recipient: string): Promise<string | undefined> {
    // The recipient may use another service by now.
    await this.account.profile.reloadProfileFromRelay(recipient);
    const address = await this.addressOf(recipient);
    const service = address && (await askLightningService(address, this.circle.needs));
    if (!service) return undefined;
    await this.circle.database.write(put(ZapsDBISAR, service));
    return service.nostrPubkey;
  }

  /** Somebody who names no Lightning address may have one at the operator's domain. */
  private async addressOf(pubkey: string): Promise<string | undefined> {
    const { extendedFeatures } = this.circle.needs.operator;
    const user = await this.account.getUserInfo(pubkey);
    if (!user || user.lnurl || !extendedFeatures) return user?.lnurl;
    return `${Nip19.encodePubkey(user.pubKey)}@${extendedFeatures.lightningDomain}`;
  }
}
