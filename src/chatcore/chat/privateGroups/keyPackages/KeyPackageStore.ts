import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../../nostr/Event.ts';
import type { Write } from '../../../../platform/SqlStore.ts';
import { ValueNotifier } from '../../../../platform/ValueNotifier.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import { Records } from '../../../common/database/Records.ts';
import { put, recordType, remove, update } from '../../../common/database/recordType.ts';
import { KeyPackageDBISAR, KeyPackageType } from './KeyPackageDBISAR.ts';
import { KeyPackageError } from './KeyPackageError.ts';

/** Reads only whose they are: whoever is in a large group has hundreds of kilobytes of key packages. */
const Owner = recordType(KeyPackageDBISAR.name, 'ownerPubkey', { ownerPubkey: 'text' });
const NEWEST_FIRST = 'ORDER BY createTime DESC, id DESC';
/** Of one person. They have one for each of their phones, and a program could publish thousands. */
const MOST_SIGNED = 10;

/** The key packages that this device knows: the user's own, and those of others. */
export class KeyPackageStore {
  /** The one that has come last. */
  readonly newest = new ValueNotifier<KeyPackageDBISAR | undefined>(undefined);
  private readonly records: Records<typeof KeyPackageDBISAR.fields>;

  constructor(private readonly circle: OpenCircle) {
    this.records = new Records(circle.database, KeyPackageDBISAR);
  }

  async findByEventId(eventId: string): Promise<KeyPackageDBISAR | undefined> {
    const [record] = await this.find('WHERE eventId = ?', eventId);
    return record;
  }

  /** Each package has one record, which follows it when its owner publishes it anew. */
  async saveKeyPackage(record: KeyPackageDBISAR): Promise<KeyPackageDBISAR> {
    const { saved, write } = await this.prepare(record);
    await this.circle.database.write(write);
    this.newest.value = saved;
    return saved;
  }

  /** Returns what `saveKeyPackage` writes, for callers that store other things with it. They set `newest` afterwards. */
  async prepare(record: KeyPackageDBISAR): Promise<{ saved: KeyPackageDBISAR; write: Write }> {
    const { ownerPubkey, encodedKeyPackage } = record;
    const [known] = await this.find(
      'WHERE ownerPubkey = ? AND encodedKeyPackage = ?',
      ownerPubkey,
      encodedKeyPackage,
    );
    if (!known) return { saved: record, write: put(KeyPackageDBISAR, record) };
    const changes = changesOf(known, record);
    const isThis = 'WHERE keyPackageId = ?';
    const write = update(KeyPackageDBISAR, changes, isThis, [known.keyPackageId]);
    return { saved: { ...known, ...changes }, write };
  }

  /** Returns the newest first, and the user's own only if the engine can use them. */
  async getLocalKeyPackagesByType(ownerPubkey: string): Promise<KeyPackageDBISAR[]> {
    const isPermanent = `WHERE ownerPubkey = ? AND type = ? ${NEWEST_FIRST}`;
    return this.usable(await this.find(isPermanent, ownerPubkey, KeyPackageType.permanent));
  }

  /** Returns key packages for a single use, too, unless somebody else than the inviter has used them. */
  async getAvailableLocalKeyPackages(
    ownerPubkey: string,
    inviter?: string,
  ): Promise<KeyPackageDBISAR[]> {
    const found = await this.find(`WHERE ownerPubkey = ? ${NEWEST_FIRST}`, ownerPubkey);
    return this.usable(found.filter((record) => !inviter || isFreeFor(record, inviter)));
  }

  /** Returns the people who can be invited without asking a relay, those known last first. */
  async getAllUsersWithLocalKeyPackages(): Promise<string[]> {
    const { database, signer } = this.circle;
    const own = await this.getAvailableLocalKeyPackages(signer.publicKey);
    const found = await database.find(Owner, 'ORDER BY id DESC');
    const owners = new Set(found.map(({ ownerPubkey }) => ownerPubkey));
    if (!own.length) owners.delete(signer.publicKey);
    return [...owners];
  }

  /**
   * Returns a key package that is new since the last chat with its owner began. Anybody can write a link. In a hosted
   * circle each phone publishes its key package, so a link that brings another one there counts only if nothing is known
   * that its owner has signed.
   */
  async findForNextChat(ownerPubkey: string): Promise<KeyPackageDBISAR | undefined> {
    const found = await this.find(`WHERE ownerPubkey = ? ${NEWEST_FIRST}`, ownerPubkey);
    const signed = found.filter(({ eventId }) => eventId);
    const counting = signed.length && this.circle.isHosted ? signed : found;
    return counting.find(({ isForNextChat }) => isForNextChat);
  }

  /** Returns the events whose key package is new here, or was not signed until now. */
  async findNew(events: Event[]): Promise<Event[]> {
    const contents = JSON.stringify(events.map(({ content }) => content));
    const isOneOf = 'encodedKeyPackage IN (SELECT value FROM json_each(?))';
    const found = await this.find(`WHERE event <> '' AND ${isOneOf}`, contents);
    const known = new Set(found.map(({ encodedKeyPackage }) => encodedKeyPackage));
    return events.filter(({ content }) => !known.has(content));
  }

  /** Returns whether its owner has sent or published the key package, beside what groups were told. */
  async isKnown({ content }: Event): Promise<boolean> {
    const isThis = "WHERE encodedKeyPackage = ? AND event <> '' AND NOT isFromGroup";
    return (await this.find(isThis, content)).length > 0;
  }

  async hasOlder({ ownerPubkey, createTime }: KeyPackageDBISAR): Promise<boolean> {
    const isOlder = 'WHERE ownerPubkey = ? AND createTime < ? AND NOT isFromGroup LIMIT 1';
    const found = await this.circle.database.find(KeyPackageDBISAR, isOlder, [
      ownerPubkey,
      createTime,
    ]);
    return found.length > 0;
  }

  /** Call it when the user is in a new chat of two with them. */
  async chatHasBegun(ownerPubkey: string): Promise<void> {
    await this.circle.database.write(this.writeForBeginning(ownerPubkey));
  }

  /** Returns what `chatHasBegun` writes, for callers that store other things with it. */
  writeForBeginning(ownerPubkey: string): Write {
    const isTheirs = 'WHERE ownerPubkey = ? AND isForNextChat';
    return update(KeyPackageDBISAR, { isForNextChat: false }, isTheirs, [ownerPubkey]);
  }

  /** For the transaction in which the user begins a chat of two with this key package. */
  writeForUse({ encodedKeyPackage }: { encodedKeyPackage: string }): Write {
    const isThis = 'WHERE encodedKeyPackage = ?';
    return update(KeyPackageDBISAR, { isFromGroup: false }, isThis, [encodedKeyPackage]);
  }

  /** Call it when the chat that began with this key package is gone again. */
  async keepForNextChat({ keyPackageId }: KeyPackageDBISAR): Promise<void> {
    await this.records.change(keyPackageId, { isForNextChat: true });
  }

  /** Deletes the oldest key packages that somebody has signed, if there are too many. */
  async makeRoom(ownerPubkey: string): Promise<void> {
    const isSigned = "ownerPubkey = ? AND eventId <> ''";
    const signed = await this.find(`WHERE ${isSigned} ${NEWEST_FIRST}`, ownerPubkey);
    if (signed.length > MOST_SIGNED) await this.delete(signed.slice(MOST_SIGNED));
  }

  async markKeyPackageAsUsed(keyPackageId: string, usedByPubkey: string): Promise<void> {
    const now = currentUnixTimestampSeconds();
    await this.records.change(keyPackageId, (record) =>
      isFreeFor(record, usedByPubkey) ? { usedTime: now, usedByPubkey, lastUpdatedTime: now } : {},
    );
  }

  async delete(records: readonly KeyPackageDBISAR[]): Promise<void> {
    const ids = JSON.stringify(records.map(({ keyPackageId }) => keyPackageId));
    const isOneOf = 'WHERE keyPackageId IN (SELECT value FROM json_each(?))';
    await this.circle.database.write(remove(KeyPackageDBISAR, isOneOf, [ids]));
  }

  /** Returns whether this device has made the key package. Fails when the engine cannot tell at the moment. */
  async isInEngine(encodedKeyPackage: string): Promise<boolean> {
    try {
      return (await this.circle.engine.getKeyPackageFromStorage(encodedKeyPackage)).found;
    } catch (error) {
      if (KeyPackageError.parseError(error)) return false;
      throw error;
    }
  }

  /** Returns the key packages that can be used. Those of the user that the engine does not know any more are deleted. */
  private async usable(records: KeyPackageDBISAR[]): Promise<KeyPackageDBISAR[]> {
    const { publicKey } = this.circle.signer;
    const lost: KeyPackageDBISAR[] = [];
    for (const record of records) {
      const isOwn = record.ownerPubkey === publicKey;
      if (isOwn && !(await this.isInEngine(record.encodedKeyPackage))) lost.push(record);
    }
    if (lost.length) await this.delete(lost);
    return records.filter((record) => !lost.includes(record));
  }

  private find(clauses: string, ...parameters: string[]): Promise<KeyPackageDBISAR[]> {
    return this.circle.database.find(KeyPackageDBISAR, clauses, parameters);
  }
}

/** Returns what is new about a key package that is known already. */
function changesOf(known: KeyPackageDBISAR, record: KeyPackageDBISAR): Partial<KeyPackageDBISAR> {
  const { createTime, event, eventId, isForNextChat, isFromGroup } = record;
  const isPublished = known.isPublished || record.isPublished;
  const signed = eventId ? { event, eventId } : {};
  // Only now it comes in a way that may tell of a new phone.
  if (known.isFromGroup && !isFromGroup)
    return { ...signed, createTime, isForNextChat, isFromGroup, isPublished };
  // It is signed now, but not newer than before.
  if (isFromGroup && !known.isFromGroup) return { ...(known.event ? {} : signed), isPublished };
  // What came in a link has the time at which it came.
  const isRenewed = eventId && (!known.eventId || createTime >= known.createTime);
  return isRenewed ? { ...signed, createTime, isPublished } : { isPublished };
}

function isFreeFor({ type, usedByPubkey }: KeyPackageDBISAR, pubKey: string): boolean {
  return type !== KeyPackageType.oneTime || !usedByPubkey || usedByPubkey === pubKey;
}
