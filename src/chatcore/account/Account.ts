import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import { inBatches } from '../../platform/threads/inBatches.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { remove } from '../common/database/recordType.ts';
import { AccountProfile } from './AccountProfile.ts';
import { BlockList } from './BlockList.ts';
import { OwnLists } from './OwnLists.ts';
import { PrivateDelivery } from './PrivateDelivery.ts';
import { newUser, UserDBISAR } from './UserDBISAR.ts';

/** How many stored users are read at once: the screen is drawn in between. */
const PAGE = 100;
/** How many people are kept in memory of whom nothing is known. One text can name a thousand whom its author has made up. */
const MOST_UNKNOWN = 5000;

/** The signed-in user in this circle, and the people they meet here. Each has one record, the newest. */
export class Account {
  readonly currentPubKey: string;
  readonly profile: AccountProfile;
  readonly lists: OwnLists;
  readonly blockList: BlockList;
  readonly delivery: PrivateDelivery;
  private readonly notifiers = new Map<string, ValueNotifier<UserDBISAR>>();
  /** By public key. A notifier stays the same for the whole stay, or as long as somebody without a record is followed. */
  readonly userCache: ReadonlyMap<string, ValueNotifier<UserDBISAR>> = this.notifiers;
  /** The people whose notifier holds more than a placeholder. */
  private readonly loaded = new Set<string>();
  /** People without a record, the oldest first. */
  private readonly unknown = new Set<string>();
  private readonly searchUsersFromDB = inBatches((pubKeys: string[]) => this.readUsers(pubKeys));

  constructor(private readonly circle: OpenCircle) {
    this.currentPubKey = circle.signer.publicKey;
    this.profile = new AccountProfile(circle, this);
    this.lists = new OwnLists(circle, this);
    this.blockList = new BlockList(circle, this);
    this.delivery = new PrivateDelivery(circle, this);
  }

  /** Resolves when the signed-in user is loaded. The others follow. */
  async init(): Promise<void> {
    await this.getUserInfo(this.currentPubKey);
    this.circle.work.start('Reading the users', this.loadAllUsers());
  }

  get me(): UserDBISAR {
    return this.getUserNotifier(this.currentPubKey).value;
  }

  /** For screens. Somebody unknown is shown with their short key until their record is there. */
  getUserNotifier(pubKey: string): ValueNotifier<UserDBISAR> {
    const key = toKey(pubKey);
    const known = this.notifiers.get(key);
    if (known) return known;
    const notifier = new ValueNotifier(newUser(key));
    this.notifiers.set(key, notifier);
    this.circle.work.start('Reading a user', this.getUserFromDB(key));
    return notifier;
  }

  /** Returns a new record for somebody unknown, and nothing when `pubKey` is no public key. */
  async getUserInfo(pubKey: string, useCache = true): Promise<UserDBISAR | undefined> {
    const key = toKey(pubKey);
    if (!isValidPubKey(key)) return undefined;
    if (!useCache || !this.loaded.has(key)) await this.loadUser(key);
    const user = this.getUserNotifier(key).value;
    this.profile.want(user);
    return user;
  }

  /** Returns people by the keys as they were given. What is no public key is left out. */
  async getUserInfos(pubKeys: string[]): Promise<Map<string, UserDBISAR>> {
    const users = await Promise.all(pubKeys.map((pubKey) => this.getUserInfo(pubKey)));
    return new Map(users.flatMap((user, i) => (user ? [[pubKeys[i] ?? '', user]] : [])));
  }

  /** Changes somebody's newest record, stores it and shows it. */
  async saveUserToDB(pubKey: string, changes: Partial<UserDBISAR>): Promise<UserDBISAR> {
    const key = toKey(pubKey);
    if (!this.loaded.has(key)) await this.loadUser(key);
    const user = { ...this.getUserNotifier(key).value, ...changes };
    this.circle.database.saveToDB(UserDBISAR, user);
    this.updateUserNotifier(user);
    return user;
  }

  /** Changes the signed-in user's record, stores it and shows it. */
  syncMe(changes: Partial<UserDBISAR>): Promise<UserDBISAR> {
    return this.saveUserToDB(this.currentPubKey, changes);
  }

  /** Deletes the records of these people. Somebody who is met again gets a new one. */
  async forget(pubKeys: readonly string[]): Promise<void> {
    for (const key of pubKeys) {
      this.notifiers.delete(key);
      this.loaded.delete(key);
    }
    const isOneOf = 'WHERE pubKey IN (SELECT value FROM json_each(?))';
    await this.circle.database.write(remove(UserDBISAR, isOneOf, [JSON.stringify(pubKeys)]));
  }

  /** Calls `listener` when one of these fields of the signed-in user's record has changed. */
  whenMineChanges(fields: readonly (keyof UserDBISAR)[], listener: () => void): void {
    let last = this.me;
    this.getUserNotifier(this.currentPubKey).subscribe(() => {
      const before = last;
      last = this.me;
      if (fields.some((field) => last[field] !== before[field])) listener();
    });
  }

  private updateUserNotifier(user: UserDBISAR): void {
    this.loaded.add(user.pubKey);
    const notifier = this.notifiers.get(user.pubKey);
    if (notifier) notifier.value = user;
    else this.notifiers.set(user.pubKey, new ValueNotifier(user));
  }

  /** Reads somebody's record, and stores a new one if there is none. */
  private async loadUser(key: string): Promise<void> {
    await this.getUserFromDB(key);
    if (this.loaded.has(key)) return;
    this.loaded.add(key);
    this.circle.database.saveToDB(UserDBISAR, this.getUserNotifier(key).value);
  }

  /** Reads somebody's stored record. If the one that is shown changes meanwhile, that is newer and stays. */
  private async getUserFromDB(key: string): Promise<void> {
    const notifier = this.getUserNotifier(key);
    const before = notifier.value;
    const stored = await this.searchUsersFromDB(key);
    if (!stored) this.noteUnknown(key);
    else if (notifier.value === before) this.updateUserNotifier(stored);
  }

  private noteUnknown(key: string): void {
    this.unknown.add(key);
    if (this.unknown.size <= MOST_UNKNOWN) return;
    const [oldest = ''] = this.unknown;
    this.unknown.delete(oldest);
    if (!this.loaded.has(oldest) && !this.notifiers.get(oldest)?.isFollowed)
      this.notifiers.delete(oldest);
  }

  private async readUsers(pubKeys: string[]): Promise<(UserDBISAR | undefined)[]> {
    const places = pubKeys.map(() => '?');
    const found = await this.circle.database.find(
      UserDBISAR,
      `WHERE pubKey IN (${places})`,
      pubKeys,
    );
    const users = new Map(found.map((user) => [user.pubKey, user]));
    return pubKeys.map((pubKey) => users.get(pubKey));
  }

  private async loadAllUsers(): Promise<void> {
    const { database, work } = this.circle;
    let page: UserDBISAR[];
    let last = '';
    do {
      page = await database.find(UserDBISAR, `WHERE pubKey > ? ORDER BY pubKey LIMIT ${PAGE}`, [
        last,
      ]);
      for (const user of page) if (!this.loaded.has(user.pubKey)) this.updateUserNotifier(user);
      last = page.at(-1)?.pubKey ?? '';
    } while (page.length === PAGE && !work.signal.aborted);
  }
}

/** Some apps write a key as a point on the curve, with a sign before it. */
function toKey(pubKey: string): string {
  return pubKey.replace(/^02(?=.{64}$)/, '').toLowerCase();
}
