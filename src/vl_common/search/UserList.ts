import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type User, UserSearchManager } from './UserSearchManager.ts';

export type { User };

/** In milliseconds. Names come many at once. */
const GATHERING = 100;

/** A list of people to choose from, with a search. `whoStays` decides who of those found is added to the list. */
export class UserList {
  readonly users = new ValueNotifier<readonly User[]>([]);
  readonly query = new ValueNotifier('');
  private readonly manager: UserSearchManager;
  /** Those whom the search has added. */
  private found: readonly User[] = [];
  private stopFollowing = () => {};
  private stopFilling = () => {};
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    { account, circle }: ChatCoreManager,
    private readonly whoStays = async (found: readonly User[]) => found,
  ) {
    this.manager = new UserSearchManager(account, circle.needs);
    this.result.subscribe(() => {
      if (this.result.value.state === 'completed') this.keepFound().catch(console.error);
    });
  }

  get result() {
    return this.manager.resultNotifier;
  }

  /** Without `users`: everybody known in the circle. Whom the search has added stays. */
  async fill(users?: readonly User[], excludedPubkeys?: readonly string[]): Promise<void> {
    const all = users && [...new Set([...users, ...this.found])];
    await this.manager.initialize(all, excludedPubkeys);
    this.users.value = [...this.manager.allUsers];
    this.stopFollowing();
    const endings = this.users.value.map((user) => user.subscribe(() => this.showAgain()));
    this.stopFollowing = () => {
      for (const end of endings) end();
    };
  }

  /** Calls `fill` each time when this changes, until the list is closed. */
  fillAgainWhen(changes: ValueNotifier<unknown>, fill: () => Promise<void>): void {
    this.stopFilling();
    this.stopFilling = changes.subscribe(() => void fill().catch(console.error));
  }

  readonly search = (text: string): void => this.manager.search(text);

  /** For the keyboard's search key. */
  readonly searchImmediate = (text: string): Promise<void> => this.manager.searchImmediate(text);

  dispose(): void {
    this.stopFollowing();
    this.stopFilling();
    clearTimeout(this.timer);
    this.timer = undefined;
    this.manager.dispose();
  }

  /** Has the list drawn again when a name has come, since it is sorted by name. */
  private showAgain(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      this.users.value = [...this.users.value];
    }, GATHERING);
  }

  private async keepFound(): Promise<void> {
    const found = await this.whoStays(this.result.value.results);
    const added = found.filter((user) => !this.users.value.includes(user));
    if (!added.length) return;
    this.found = [...this.found, ...added];
    this.users.value = [...this.users.value, ...added];
  }
}
