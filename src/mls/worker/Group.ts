import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { type ClientState, encodeGroupState } from 'ts-mls';
import { Failure } from '../../platform/Failure.ts';
import type { Write } from '../../platform/SqlStore.ts';
import type { EngineTable } from './EngineTable.ts';
import { type Epoch, lineOf } from './epochs.ts';
import type { GroupNotes } from './GroupNotes.ts';
import { membersOf } from './members.ts';
import { decodeKeys, decodeState, encodeKeys, withoutHistory } from './stateCodec.ts';
import { decodeWelcome, encodeWelcome, type WelcomeMessage } from './WelcomeMessage.ts';

/**
 * A group as one operation finds and changes it. Each operation changes a copy. If the copy is not saved, nothing has
 * changed, neither in memory nor on disk.
 */
export class Group {
  /** Other writes that have to be saved in the same transaction. */
  readonly others: Write[] = [];
  private readonly changes = new Map<string, Uint8Array>();
  /** Epochs whose keys have changed since the last save: a hundred messages may come between two saves. */
  private readonly used = new Set<string>();

  private constructor(
    readonly id: string,
    private readonly table: EngineTable,
    /** The notes as they are on disk. */
    private saved: GroupNotes | undefined,
    public notes: GroupNotes,
    private readonly states: Map<string, ClientState>,
  ) {}

  static begin(table: EngineTable, notes: GroupNotes, state: ClientState): Group {
    const id = bytesToHex(state.groupContext.groupId);
    const group = new Group(id, table, undefined, notes, new Map());
    group.putState(group.epoch.id, state);
    return group;
  }

  static async load(id: string, table: EngineTable): Promise<Group | undefined> {
    const bytes = await table.get(pathOf(id));
    if (!bytes) return undefined;
    const notes: GroupNotes = JSON.parse(new TextDecoder().decode(bytes));
    return new Group(id, table, notes, notes, new Map());
  }

  copy(): Group {
    return new Group(this.id, this.table, this.saved, this.notes, new Map(this.states));
  }

  /** The current epoch. */
  get epoch(): Epoch {
    const epoch = lineOf(this.notes.epochs).at(-1);
    if (!epoch) throw new Error('The group has no epoch');
    return epoch;
  }

  get isMember(): boolean {
    return this.epoch.conversationKey !== undefined;
  }

  /** What an event needs to reach the members in the current epoch. */
  get address(): { nostrGroupId: string; conversationKey: string } {
    return this.addressIn(this.epoch);
  }

  addressIn({ conversationKey }: Epoch): { nostrGroupId: string; conversationKey: string } {
    if (conversationKey === undefined)
      throw new Failure('NotInGroupError', 'You are no longer in this group');
    return { nostrGroupId: this.notes.nostrGroupId, conversationKey };
  }

  /** Returns the members. If the user was removed: those who stayed. */
  async members(): Promise<string[]> {
    const { commit } = this.epoch;
    const members = membersOf(await this.state());
    return this.isMember ? members : members.filter((member) => !commit?.removed.includes(member));
  }

  /**
   * Returns the library's state in one epoch. Without `epoch`: in the last one in which the user is or was a member.
   */
  async state(epoch = this.lastOwnEpoch): Promise<ClientState> {
    const known = this.states.get(epoch);
    if (known) return known;
    const [state, keys] = [await this.get(stateName(epoch)), await this.get(keysName(epoch))];
    const loaded = { ...decodeState(state), secretTree: decodeKeys(keys) };
    this.states.set(epoch, loaded);
    return loaded;
  }

  private get lastOwnEpoch(): string {
    const { id, commit } = this.epoch;
    return commit && !this.isMember ? commit.follows : id;
  }

  /** Keeps the state and keys of an epoch, also if its commit does not count yet. */
  putState(epoch: string, entered: ClientState): void {
    const state = withoutHistory(entered);
    this.put(stateName(epoch), encodeGroupState({ ...state, secretTree: [] }));
    this.useKeys(epoch, state);
  }

  /** Some of the epoch's keys are used up. */
  useKeys(epoch: string, state: ClientState): void {
    this.states.set(epoch, state);
    this.used.add(epoch);
  }

  putWelcome(epoch: string, welcome: WelcomeMessage): void {
    this.put(welcomeName(epoch), encodeWelcome(welcome));
  }

  async welcome(epoch: string): Promise<WelcomeMessage> {
    return decodeWelcome(await this.get(welcomeName(epoch)));
  }

  async save(others: Write[] = []): Promise<void> {
    for (const epoch of this.used) {
      this.put(keysName(epoch), encodeKeys((await this.state(epoch)).secretTree));
    }
    const needed = new Set(namesIn(this.notes));
    const isOver = (name: string) => !needed.has(name);
    const kept = [...this.changes].filter(([name]) => !isOver(name));
    const entries = kept.map(([name, value]): [string, Uint8Array] => [this.path(name), value]);
    if (this.notes !== this.saved) entries.push([this.path(), encodeNotes(this.notes)]);
    const over = this.saved ? namesIn(this.saved).filter(isOver) : [];
    await this.table.write([
      this.table.put(...entries),
      this.table.remove(...over.map((name) => this.path(name))),
      ...this.others,
      ...others,
    ]);
    this.saved = this.notes;
    this.others.length = 0;
    this.changes.clear();
    this.used.clear();
    // Late messages are rare: the state that they need is loaded again.
    const { id } = this.epoch;
    for (const epoch of this.states.keys()) if (epoch !== id) this.states.delete(epoch);
  }

  /** Deletes everything about the group. */
  async remove(others: Write[]): Promise<void> {
    const paths = ['', ...namesIn(this.notes)].map((name) => this.path(name));
    await this.table.write([this.table.remove(...paths), ...others]);
  }

  private put(name: string, value: Uint8Array): void {
    this.changes.set(name, value);
  }

  private async get(name: string): Promise<Uint8Array> {
    const value = this.changes.get(name) ?? (await this.table.get(this.path(name)));
    if (!value) throw new Error(`The group lacks its ${name}`);
    return value;
  }

  private path(name?: string): string {
    return pathOf(this.id, name);
  }
}

function pathOf(id: string, name = ''): string {
  return `group/${id}/${name}`;
}

function encodeNotes(notes: GroupNotes): Uint8Array {
  return utf8ToBytes(JSON.stringify(notes));
}

const stateName = (epoch: string) => `epoch/${epoch}/state`;
const keysName = (epoch: string) => `epoch/${epoch}/keys`;
const welcomeName = (epoch: string) => `epoch/${epoch}/welcome`;

function namesIn({ epochs, ownCommits, invitations }: GroupNotes): string[] {
  const invited = [...invitations, ...ownCommits.flatMap((commit) => commit.invitations)];
  return [
    ...[...epochs, ...ownCommits].flatMap(({ id }) => [stateName(id), keysName(id)]),
    ...invited.map(({ epoch }) => welcomeName(epoch)),
  ];
}
