import type { KeyPackageEvent } from '../../../../nostr/codecs/chats/Nip104.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { Failure } from '../../../../platform/Failure.ts';
import type { Account } from '../../../account/Account.ts';
import { shortEncodedPubkey } from '../../../account/UserDBISAR.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import type { GroupRecords } from '../GroupRecords.ts';
import { type KeyPackageDBISAR, KeyPackageType, toKeyPackageEvent } from './KeyPackageDBISAR.ts';
import { CLIENT, type KeyPackageManager } from './KeyPackageManager.ts';

/** Lets the user choose among packages of other apps. Returns the chosen `encodedKeyPackage`, or nothing. */
export type KeyPackageSelection = (
  pubKey: string,
  candidates: KeyPackageEvent[],
) => Promise<string | undefined>;

/** The key packages with which people are invited. */
export class MemberKeyPackages {
  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly keyPackages: KeyPackageManager,
    private readonly records: GroupRecords,
  ) {}

  /**
   * Returns them in the order of the members. Members without a key package are left out. For a group this fails if
   * somebody seems to have a new phone, and has not answered there yet.
   */
  async getMembersKeyPackages(
    members: readonly string[],
    select: KeyPackageSelection,
    isChatOfTwo = false,
  ): Promise<KeyPackageEvent[]> {
    const chosen: KeyPackageEvent[] = [];
    // One after the other: the user may have to choose for each of them.
    for (const member of members) {
      const forNextChat = isChatOfTwo && (await this.keyPackages.store.findForNextChat(member));
      if (!isChatOfTwo) await this.refuseSilentPhone(member);
      const keyPackage = forNextChat
        ? toKeyPackageEvent(forNextChat)
        : await this.getBestKeyPackageForUser(member, select);
      if (keyPackage) chosen.push(keyPackage);
    }
    return chosen;
  }

  /** Call it when people have been invited with these key packages. */
  async trackOneTimeKeyPackageUsage(used: readonly KeyPackageEvent[]): Promise<void> {
    const { currentPubKey } = this.account;
    const { store } = this.keyPackages;
    for (const { pubkey, encodedKeyPackage } of used) {
      const records = await store.getAvailableLocalKeyPackages(pubkey);
      const record = records.find((one) => one.encodedKeyPackage === encodedKeyPackage);
      if (record?.type === KeyPackageType.oneTime)
        await store.markKeyPackageAsUsed(record.keyPackageId, currentPubKey);
    }
  }

  /** Call it when the user has been invited with one of their own key packages. */
  async trackKeyPackageUsageForWelcome(welcome: Event): Promise<void> {
    const { currentPubKey } = this.account;
    const { store } = this.keyPackages;
    const own = await store.getAvailableLocalKeyPackages(currentPubKey, welcome.pubkey);
    const encoded = own.map(({ encodedKeyPackage }) => encodedKeyPackage);
    const match = await this.circle.engine.findEncodedKeypackageFromWelcomeEvent(encoded, welcome);
    const record = match.found && own[match.matched_index];
    if (record) await store.markKeyPackageAsUsed(record.keyPackageId, welcome.pubkey);
  }

  /**
   * Fails if a link has come since its owner was last heard of on a phone that is known. That phone may be lost, and the
   * link's key package could be anybody's, until the owner has answered with it in a chat of two. In hosted circles each
   * phone publishes its key package, so no link is needed there.
   */
  private async refuseSilentPhone(pubKey: string): Promise<void> {
    if (this.circle.isHosted) return;
    const [last, ...others] = (await this.lastHeardFirst(pubKey)).filter(isOurs);
    if (!last || last.eventId || !others.some(({ eventId }) => eventId)) return;
    const user = await this.account.getUserInfo(pubKey);
    throw new Failure('NewPhoneError', user?.nickName || user?.name || shortEncodedPubkey(pubKey));
  }

  /**
   * Returns the usable key packages, first the one of the phone on which their owner was last heard of. What only a group has
   * brought counts while nothing newer is known.
   */
  private async lastHeardFirst(pubKey: string): Promise<KeyPackageDBISAR[]> {
    const records = await this.keyPackages.store.getAvailableLocalKeyPackages(pubKey);
    const groups = [...this.records.groups.values()];
    const lastHeard = ({ createTime, encodedKeyPackage }: KeyPackageDBISAR) => {
      const heard = groups.flatMap(({ value }) =>
        value.otherPhone === encodedKeyPackage ? Math.floor(value.heardTime / 1000) : [],
      );
      return Math.max(createTime, ...heard);
    };
    return records
      .sort((one, other) => lastHeard(other) - lastHeard(one))
      .filter(({ isFromGroup }, i) => i === 0 || !isFromGroup);
  }

  private async getBestKeyPackageForUser(
    pubKey: string,
    select: KeyPackageSelection,
  ): Promise<KeyPackageEvent | undefined> {
    const records = await this.lastHeardFirst(pubKey);
    const stored = records.map(toKeyPackageEvent);
    const known = (await this.findLastSelected(pubKey, records)) ?? preferred(stored);
    if (known) return known;
    if (pubKey === this.account.currentPubKey) return this.keyPackages.createPermanentKeyPackage();

    const candidates = [...stored, ...(await this.keyPackages.searchAndStoreKeyPackages(pubKey))];
    const found = preferred(candidates);
    if (found) return found;
    const choice = await select(pubKey, candidates);
    const isChosen = (one: { encodedKeyPackage: string }) => one.encodedKeyPackage === choice;
    const lastSelectedKeyPackageId = records.find(isChosen)?.keyPackageId;
    if (lastSelectedKeyPackageId)
      await this.account.saveUserToDB(pubKey, { lastSelectedKeyPackageId });
    return candidates.find(isChosen);
  }

  /** Somebody who has published a new key package since may have lost the device with the last one. */
  private async findLastSelected(
    pubKey: string,
    records: KeyPackageDBISAR[],
  ): Promise<KeyPackageEvent | undefined> {
    const user = await this.account.getUserInfo(pubKey);
    const selected = records.find((one) => one.keyPackageId === user?.lastSelectedKeyPackageId);
    const isReplaced = records.some(
      ({ createTime }) => createTime > (selected?.lastUpdatedTime ?? 0),
    );
    return selected && !isReplaced ? toKeyPackageEvent(selected) : undefined;
  }
}

function isOurs({ client }: { client: string }): boolean {
  return client === CLIENT;
}

/** Returns one of this app, and rather one that its owner has signed than one from a link, which anybody can write. */
function preferred(keyPackages: KeyPackageEvent[]): KeyPackageEvent | undefined {
  const ours = keyPackages.filter(isOurs);
  return ours.find(({ eventId }) => eventId) ?? ours[0];
}
