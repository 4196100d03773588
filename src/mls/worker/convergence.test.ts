import { expect, test } from 'vitest';
import { Phone, type TestGroup } from '../../../tests/support/Phone.ts';
import type { Event } from '../../nostr/Event.ts';

const ACTIONS = [
  'add',
  'add unanswered',
  'remove',
  'leave',
  'say',
  'read some',
  'sync',
  'sync',
] as const;
type Action = (typeof ACTIONS)[number] | 'rename';

const PATIENCE = { timeout: 60_000 };

/** People who change one group at random, each of them behind the others by some steps. */
class Turmoil {
  readonly relay: Event[] = [];
  readonly log: string[] = [];

  constructor(
    private readonly people: Phone[],
    private readonly group: TestGroup,
    private readonly random: (below: number) => number,
    private readonly actions: readonly Action[],
  ) {}

  async step(): Promise<void> {
    const phone = this.pick(await this.present());
    if (!phone) return;
    const action = this.pick(this.actions);
    const other = this.pick(await this.othersFor(action, phone));
    this.log.push(`${this.nameOf(phone)} ${action} ${other && this.nameOf(other)}`);
    try {
      await this.act(phone, action ?? 'sync', other);
    } catch (error) {
      this.log.push(String(error)); // not an admin, or a change is on its way
    }
  }

  private async othersFor(action: string | undefined, phone: Phone): Promise<Phone[]> {
    const known = await phone.members(this.group);
    const isIn = ({ publicKey }: Phone) => known.includes(publicKey);
    return action === 'remove'
      ? this.people.filter((other) => other !== phone && isIn(other))
      : this.people.filter((other) => !isIn(other));
  }

  private async act(phone: Phone, action: Action, other?: Phone): Promise<void> {
    const { group, relay } = this;
    if (action === 'sync') await this.sync(phone);
    if (action === 'read some') await phone.receive(relay.filter(() => this.random(2)));
    if (action === 'say') relay.push(await phone.say(group, 'hi'));
    if (action === 'rename')
      relay.push(await phone.prepareRename(group, `Name ${this.log.length}`));
    const isFirst = phone === this.people[0]; // without an admin nobody could change the group any more
    if (action === 'leave' && !isFirst && this.random(3) === 0) {
      relay.push(await phone.leave(group));
      await (await phone.engine()).deleteGroup(group.id);
    }
    if (!other) return;
    if (action === 'add') relay.push(await phone.prepareAdd(group, other));
    if (action === 'add unanswered') await phone.prepareAdd(group, other);
    if (action === 'remove') relay.push(await phone.prepareRemove(group, other));
  }

  /** Reads everything, then sends what is due, until nothing is left to do. */
  async sync(phone: Phone): Promise<void> {
    for (;;) {
      await phone.receive(this.relay);
      await (await phone.engine()).removeDeparted(this.group.id);
      const commit = await phone.dueCommit(this.group);
      if (!commit) break;
      this.relay.push(commit);
      await phone.finish(this.group, commit);
    }
    await phone.sendWelcomes(this.group, this.people);
  }

  async present(): Promise<Phone[]> {
    const areIn = await Promise.all(this.people.map((phone) => phone.isIn(this.group)));
    return this.people.filter((_, i) => areIn[i]);
  }

  private pick<Item>(items: readonly Item[]): Item | undefined {
    return items.length ? items[this.random(items.length)] : undefined;
  }

  private nameOf(phone: Phone): number {
    return this.people.indexOf(phone);
  }
}

/** Returns the same numbers for the same seed. */
function randomNumbers(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

test.each<[number, number, ...Action[]]>([
  [2, 1],
  [2, 2],
  [2, 95],
  [3, 3],
  [3, 4],
  [3, 18],
  [2, 5, 'rename'],
  [3, 6, 'rename'],
])(
  'whatever happens, all end up in the same group: %i admins, %i',
  PATIENCE,
  async (admins, seed, ...more) => {
    const people = await Promise.all(Array.from({ length: 5 }, () => Phone.create()));
    const [ann, bob, cid] = people as [Phone, Phone, Phone];
    const group = await ann.createGroup([bob, cid], people.slice(1, admins));
    const turmoil = new Turmoil(people, group, randomNumbers(seed * 7919), [...ACTIONS, ...more]);
    for (let step = 0; step < 18; step++) await turmoil.step();
    for (let round = 0; round < 4; round++) {
      for (const phone of people) if (await phone.knows(group)) await turmoil.sync(phone);
    }

    const members = await turmoil.present();
    const log = turmoil.log.join('\n');
    const lists = await Promise.all(members.map((phone) => phone.members(group)));
    expect(new Set(lists.map(String)).size, log).toBeLessThan(2);
    const names = await Promise.all(members.map((phone) => phone.nameOf(group)));
    expect(new Set(names).size, log).toBeLessThan(2);
    for (const speaker of members) {
      const event = await speaker.say(group, 'united');
      for (const listener of members.filter((phone) => phone !== speaker)) {
        expect(await listener.hear(event), log).toEqual(['united']);
      }
    }
  },
);
