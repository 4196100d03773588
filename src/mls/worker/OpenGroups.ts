import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { Write } from '../../platform/SqlStore.ts';
import type { Alongside } from '../MlsEngine.ts';
import type { EngineTable } from './EngineTable.ts';
import { Group } from './Group.ts';
import { believableDate } from './GroupNotes.ts';

/** The groups of this device. Each has one operation at a time, in the order called. */
export class OpenGroups {
  private readonly saved = new Map<string, Group>();
  private readonly turns = new Map<string, Promise<unknown>>();

  constructor(private readonly table: EngineTable) {}

  async find(id: string): Promise<Group | undefined> {
    const known = this.saved.get(id);
    if (known) return known;
    const loaded = await Group.load(id, this.table);
    const group = this.saved.get(id) ?? loaded; // another call may have loaded and changed it meanwhile
    if (group) this.saved.set(id, group);
    return group;
  }

  async get(id: string): Promise<Group> {
    const group = await this.find(id);
    if (!group) throw new Error('This group is not on this device');
    return group;
  }

  /** The group that relays know under this name. */
  idOf(nostrGroupId: string): Promise<string | undefined> {
    return this.getText(namePath(nostrGroupId));
  }

  /** Returns until when this device followed a group that it does not have any more. */
  async lastDateOf(id: string): Promise<number> {
    return Number(await this.getText(lastDatePath(id))) || 0;
  }

  /** `work` changes a copy, which counts once it is on disk. */
  change<Outcome>(
    id: string,
    work: (group: Group) => Promise<Outcome>,
    alongside?: Alongside<Outcome>,
  ): Promise<Outcome> {
    return this.inTurn(id, async () => {
      const group = (await this.get(id)).copy();
      const outcome = await work(group);
      await this.save(group, await alongside?.(outcome));
      return outcome;
    });
  }

  async add(group: Group, others: Write[] = []): Promise<void> {
    const { id, notes } = group;
    await this.save(group, [
      this.table.put([namePath(notes.nostrGroupId), utf8ToBytes(id)]),
      ...others,
    ]);
  }

  async remove(group: Group, others: Write[] = []): Promise<void> {
    const { epoch, id, notes } = group;
    // If the user is just being invited again, this invitation has to stay valid: the others still see the user in the
    // group.
    const leftAt = epoch.commit?.isInvitation ? epoch.startedAt - 1 : notes.latestDate;
    // The date may come from an inviter, who can write any. If it is far ahead, no later invitation would count.
    const lastDate = believableDate(leftAt);
    await group.remove([
      this.table.remove(namePath(notes.nostrGroupId)),
      this.table.put([lastDatePath(id), utf8ToBytes(String(lastDate))]),
      ...others,
    ]);
    this.saved.delete(id);
  }

  inTurn<Result>(id: string, run: () => Promise<Result>): Promise<Result> {
    const turn = (this.turns.get(id) ?? Promise.resolve()).then(run, run);
    this.turns.set(id, turn);
    return turn;
  }

  private async getText(path: string): Promise<string | undefined> {
    const bytes = await this.table.get(path);
    return bytes && new TextDecoder().decode(bytes);
  }

  private async save(group: Group, others?: Write[]): Promise<void> {
    await group.save(others);
    this.saved.set(group.id, group);
  }
}

function namePath(nostrGroupId: string): string {
  return `nostr-group/${nostrGroupId}`;
}

function lastDatePath(id: string): string {
  return `last-date/${id}`;
}
