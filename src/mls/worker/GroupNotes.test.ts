import { bytesToHex } from '@noble/hashes/utils.js';
import { afterEach, describe, expect, vi } from 'vitest';
import type { Phone, TestGroup } from '../../../tests/support/Phone.ts';
import { test } from '../../../tests/support/phones.ts';
import { EngineTable } from './EngineTable.ts';
import { Group } from './Group.ts';
import type { GroupNotes } from './GroupNotes.ts';

afterEach(() => vi.useRealTimers());

/** Stores what is known of the group as an earlier version did. */
async function keepAsBefore(
  { database }: Phone,
  { id }: TestGroup,
  change: (notes: GroupNotes) => GroupNotes,
): Promise<void> {
  const group = await Group.load(bytesToHex(id), new EngineTable(database));
  if (!group) throw new Error('The group is not on this phone');
  group.notes = change(group.notes);
  await group.save();
}

describe('after an update', () => {
  test('an invitation that waited is followed', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const addition = await bob.prepareAdd(group, cid);
    await bob.finish(group, addition);
    const { welcomes } = await (await bob.engine()).getUnsent(group.id);
    const earlyWelcomes = welcomes.map((one) => bob.welcomeEvent(one.welcome_message));
    await keepAsBefore(cid, group, (notes) => ({ ...notes, earlyWelcomes }));
    await cid.receive([addition]);
    expect(await cid.hear(await bob.say(group, 'anew'))).toEqual(['anew']);
  });

  test('nobody writes on who was removed before it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid]);
    const dated = await cid.say(group, 'dated');
    await bob.receive([await ann.remove(group, cid)]);
    await keepAsBefore(bob, group, (notes) => ({
      ...notes,
      epochs: notes.epochs.map(({ learntAt: _, ...epoch }) => epoch),
    }));
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3600_000 });
    expect(await bob.hear(dated)).toEqual([]);
  });
});
