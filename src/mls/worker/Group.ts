import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { type ClientState, encodeGroupState, type Welcome } from 'ts-mls';
import type { Write } from '../../platform/SqlStore.ts';
import type { EngineTable } from './EngineTable.ts';
import type { Epoch, GroupNotes } from './GroupNotes.ts';
import { membersOf } from './members.ts';
import { decodeWelcome, encodeWelcome } from './mlsMessages.ts';
import { decodeKeys, decodeState, encodeKeys, withoutHistory } from './stateCodec.ts';

/**
 * A group as one operation finds and changes it. Whoever changes one takes a copy: when that is not saved, nothing has
 * happened, neither in memory nor on disk.
 */
export class Group {
  /** What else has to be saved with it. */
  readonly others: Write[] = [];
  private readonly changes = new Map<string, Uint8Array>();

  private constructor(
    readonly id: string,
    private readonly table: EngineTable,
    /** As they are on disk. */
    private saved: GroupNotes | undefined,
    public notes: GroupNotes,
    private readonly states: Map<number, ClientState>,
  ) {}

  /** A new one, or one that the user enters anew: then nothing is left of the `earlier` stay. */
  static begin(table: EngineTable, notes: GroupNotes, state: ClientState, earlier?: Group): Group {
    const id = bytesToHex(state.groupContext.groupId);
    const group = new Group(id, table, earlier?.saved, notes, new Map());
    group.putState(state);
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

  /** The current one. */
  get epoch(): Epoch {
    const epoch = this.notes.epochs.at(-1);
    if (!epoch) throw new Error('The group has no epoch');
    return epoch;
  }

  get isMember(): boolean {
    return !this.epoch.end;
  }

  /** For somebody who was removed: without them, and whoever went at the same time. */
  async members(): Promise<string[]> {
    const removed = this.epoch.end?.removed ?? [];
    return membersOf(await this.state()).filter((member) => !removed.includes(member));
  }

  /** For somebody who was removed: the last one that they were in. */
  async state(epoch = this.epoch.number): Promise<ClientState> {
    const known = this.states.get(epoch);
    if (known) return known;
    const [state, keys] = [await this.get(stateName(epoch)), await this.get(keysName(epoch))];
    const loaded = { ...decodeState(state), secretTree: decodeKeys(keys) };
    this.states.set(epoch, loaded);
    return loaded;
  }

  putState(entered: ClientState): void {
    const state = withoutHistory(entered);
    const epoch = Number(state.groupContext.epoch);
    this.put(stateName(epoch), encodeGroupState({ ...state, secretTree: [] }));
    this.useKeys(state);
  }

  /** Some of the keys of its epoch are used up. */
  useKeys(state: ClientState): void {
    const epoch = Number(state.groupContext.epoch);
    this.states.set(epoch, state);
    this.put(keysName(epoch), encodeKeys(state.secretTree));
  }

  /** What the group becomes if a commit made here counts. */
  putOutcome(pubkey: string, state: ClientState): void {
    this.put(outcomeName(pubkey), encodeGroupState(withoutHistory(state)));
  }

  async outcome(pubkey: string): Promise<ClientState> {
    return decodeState(await this.get(outcomeName(pubkey)));
  }

  putWelcome(source: string, welcome: Welcome): void {
    this.put(welcomeName(source), encodeWelcome(welcome));
  }

  async welcome(source: string): Promise<Welcome> {
    return decodeWelcome(await this.get(welcomeName(source)));
  }

  async save(others: Write[] = []): Promise<void> {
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
    // Late messages are rare: the state that they need is loaded again.
    for (const epoch of this.states.keys()) {
      if (epoch !== this.epoch.number) this.states.delete(epoch);
    }
  }

  /** Forgets everything about it. */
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

const stateName = (epoch: number) => `epoch/${epoch}/state`;
const keysName = (epoch: number) => `epoch/${epoch}/keys`;
const outcomeName = (pubkey: string) => `outcome/${pubkey}`;
const welcomeName = (source: string) => `welcome/${source}`;

function namesIn({ epochs, ownCommits, invitations }: GroupNotes): string[] {
  const invited = [...invitations, ...ownCommits.flatMap((commit) => commit.invitations)];
  return [
    ...epochs.flatMap(({ number }) => [stateName(number), keysName(number)]),
    ...ownCommits.map(({ pubkey }) => outcomeName(pubkey)),
    ...invited.map(({ source }) => welcomeName(source)),
  ];
}
