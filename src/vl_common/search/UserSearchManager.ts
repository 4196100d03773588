import type { Account } from '../../chatcore/account/Account.ts';
import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';
import { getDNSPubkey } from '../../chatcore/account/getDNSPubkey.ts';
import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { CoreNeeds } from '../../chatcore/CoreNeeds.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { isFoundBy } from './isFoundBy.ts';
import { SearchManager } from './SearchManager.ts';
import { searchable } from './searchable.ts';

const SLICE = 200;

export type User = ValueNotifier<UserDBISAR>;

/** Finds people of the circle by their names, and anybody by their npub or their address. */
export class UserSearchManager extends SearchManager<User> {
  private users: User[] = [];
  private excluded: ReadonlySet<string> = new Set();
  private readonly npubs = new Map<string, string>();

  constructor(
    private readonly account: Account,
    private readonly needs: Pick<CoreNeeds, 'httpFetch'>,
  ) {
    super();
  }

  /** Without `users` it searches everybody known in the circle. The excluded are never found, not even by their key. */
  async initialize(
    users?: readonly User[],
    excludedPubkeys: readonly string[] = [],
  ): Promise<void> {
    const all = users ?? [...this.account.userCache.values()];
    this.excluded = new Set(excludedPubkeys);
    this.users = all.filter((user) => !this.excluded.has(user.value.pubKey));
    for (const [index, user] of [...this.users].entries()) {
      if (index % SLICE === SLICE - 1) await nextTask();
      this.npubOf(user);
    }
  }

  get allUsers(): readonly User[] {
    return this.users;
  }

  protected searchLocally(query: string): readonly User[] {
    const wanted = searchable(query);
    return this.users.filter((user) => isFoundBy(wanted, user.value, this.npubOf(user)));
  }

  protected async searchRemotely(query: string): Promise<readonly User[]> {
    const pubKey = await this.findPubkey(query);
    if (!pubKey || this.excluded.has(pubKey)) return [];
    const user = this.account.getUserNotifier(pubKey);
    if (!this.users.includes(user)) this.users.push(user);
    this.account.profile.reloadProfileFromRelay(pubKey).catch(console.error);
    return [user];
  }

  private async findPubkey(query: string): Promise<string | undefined> {
    if (query.startsWith('npub')) return decodeProfile(query)?.pubkey;
    const [name = '', domain] = query.split(/@(.*)/s);
    return domain ? getDNSPubkey(name, domain, this.needs) : undefined;
  }

  private npubOf({ value: { pubKey } }: User): string {
    const known = this.npubs.get(pubKey) ?? Nip19.encodePubkey(pubKey);
    this.npubs.set(pubKey, known);
    return known;
  }
}
