import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js';
import { afterEach, describe, expect, vi } from 'vitest';
import { keysOf, type Phone, type TestGroup } from '../../../tests/support/Phone.ts';
import { test } from '../../../tests/support/phones.ts';
import type { Event } from '../../nostr/Event.ts';

afterEach(() => vi.useRealTimers());

const TEN_DAYS = 10 * 86_400_000;

describe('key packages', () => {
  test('are found only where they were made', async ({ ann, bob }) => {
    const isFoundBy = async (phone: Phone) =>
      (await (await phone.engine()).getKeyPackageFromStorage(bob.keyPackage)).found;
    expect([await isFoundBy(ann), await isFoundBy(bob)]).toEqual([false, true]);
    const owner = await (await ann.engine()).getKeyPackageOwner(bob.keyPackage);
    expect(owner).toEqual({ member_pubkey: bob.publicKey });
  });

  test.for([
    { name: 'damaged', change: (text: string) => text.slice(0, 200), error: 'no key package' },
    { name: 'no text of bytes', change: () => 'xyz', error: 'damaged' },
    {
      name: 'under the name of another',
      change: (text: string, bob: Phone, cid: Phone) => text.replace(bob.publicKey, cid.publicKey),
      error: 'forged',
    },
    { name: 'changed', change: flipLastBit, error: 'forged' },
  ])('that are $name invite nobody', async ({ change, error }, { ann, bob, cid }) => {
    bob.keyPackage = change(bob.keyPackage, bob, cid);
    await expect(ann.createGroup([bob])).rejects.toThrow(error);
  });

  test('invite their owner only, and not for ever', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([]);
    const engine = await ann.engine();
    const asCid = engine.addMembers(group.id, [bob.keyPackage], [cid.publicKey]);
    await expect(asCid).rejects.toThrow('somebody else');
    bob.keyPackage = await bob.createKeyPackage(-10);
    await expect(ann.createGroup([bob])).rejects.toThrow(`"member_pubkey":"${bob.publicKey}"`);
  });
});

function flipLastBit(text: string): string {
  const bytes = hexToBytes(text);
  bytes[bytes.length - 1] = (bytes.at(-1) ?? 0) ^ 1;
  return bytesToHex(bytes);
}

describe('invitations', () => {
  test('tell about the group without joining it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const welcome = await inviteOnly(ann, group, cid);
    const engine = await cid.engine();
    const keyPackages = [bob.keyPackage, cid.keyPackage];
    const match = await engine.findEncodedKeypackageFromWelcomeEvent(keyPackages, welcome);
    expect(match).toEqual({ found: true, matched_index: 1 });
    const { nostr_group_data } = await engine.previewGroupFromWelcome(welcome);
    expect(nostr_group_data.name).toBe('trip');
    await expect(engine.getGroup(group.id)).rejects.toThrow('not on this device');
  });

  test('are for one person each, and from admins', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob]);
    const welcome = await inviteOnly(ann, group, cid);
    const definite = { name: 'Unreadable' };
    await expect(dan.join(welcome)).rejects.toMatchObject(definite);
    await expect(cid.join({ ...welcome, pubkey: bob.publicKey })).rejects.toMatchObject(definite);
    await expect(cid.join({ ...welcome, content: 'ab' })).rejects.toMatchObject(definite);
    await cid.join(welcome);
    expect(await cid.hear(await ann.say(group, 'welcome'))).toEqual(['welcome']);
  });

  test('wait until the relay has them, also after a restart', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const event = await ann.prepareAdd(group, cid);
    const waiting = async () => (await (await ann.engine()).getUnsent(group.id)).welcomes.length;
    expect(await waiting()).toBe(0); // nobody is in before the relay has the commit
    await ann.finish(group, event);
    expect([await waiting(), await waiting()]).toEqual([1, 1]);
    await ann.sendWelcomes(group, [cid]);
    expect(await waiting()).toBe(0);
  });

  test('that did not leave in time give way to later ones', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const welcomes = async () => (await (await ann.engine()).getUnsent(group.id)).welcomes;
    await inviteOnly(ann, group, cid);
    await bob.receive([await ann.remove(group, cid)]);
    expect(await welcomes()).toEqual([]);
    const addition = await ann.prepareAdd(group, cid);
    await ann.finish(group, addition);
    expect(await welcomes()).toHaveLength(1);
    await ann.sendWelcomes(group, [cid]);
    expect(await cid.hear(await ann.say(group, 'at last'))).toEqual(['at last']);
  });

  test('that come again change nothing', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const welcome = await inviteOnly(ann, group, cid);
    await cid.join(welcome);
    const removal = await ann.remove(group, bob);
    await cid.receive([removal]);
    await cid.join(welcome);
    expect(await cid.members(group)).toEqual(keysOf([ann, cid]).sort());
    const engine = await cid.engine();
    await engine.deleteGroup(group.id);
    const refusal = 'has left this group since';
    await expect(engine.previewGroupFromWelcome(welcome)).rejects.toThrow(refusal);
    await expect(cid.join(welcome)).rejects.toThrow(refusal);
  });

  test('bring back somebody whose phone lost everything', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid]);
    await (await cid.engine()).deleteGroup(group.id);
    await bob.receive([await ann.add(group, cid)]);
    expect(await cid.hear(await bob.say(group, 'back'))).toEqual(['back']);
    expect(await ann.members(group)).toEqual(keysOf([ann, bob, cid]).sort());
  });

  test.for([
    { group: 'a new group', changes: 0 },
    { group: 'one that has changed often', changes: 16 },
  ])(
    'of other admins wait until $group says that they bring somebody in anew',
    async ({ changes }, { ann, bob, cid }) => {
      const group = await ann.createGroup([bob, cid], [bob]);
      const names: Event[] = [];
      for (let i = 0; i < changes; i++) names.push(await ann.rename(group, `Day ${i}`));
      for (const phone of [bob, cid]) await phone.receive(names);
      const addition = await bob.prepareAdd(group, cid);
      await bob.finish(group, addition);
      await bob.sendWelcomes(group, [cid]);
      expect(await cid.hear(await ann.say(group, 'as before'))).toEqual(['as before']);
      expect(await cid.receive([addition])).toHaveLength(2);
      expect(await cid.hear(await bob.say(group, 'anew'))).toEqual(['anew']);
    },
  );

  test('reach whoever has left while they were being brought in anew', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await ann.createGroup([bob, cid]);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const addition = await ann.prepareAdd(group, cid);
    await ann.finish(group, addition);
    await cid.receive([addition]);
    await (await cid.engine()).deleteGroup(group.id);
    await ann.sendWelcomes(group, [cid]);
    expect(await cid.hear(await ann.say(group, 'still invited'))).toEqual(['still invited']);
  });

  test('bring somebody in anew who was away for long, and reads what was written meanwhile', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await ann.createGroup([bob, cid]);
    const addition = await ann.prepareAdd(group, cid);
    await ann.finish(group, addition);
    const early = await ann.say(group, 'where are you?');
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + TEN_DAYS });
    // It is too old to wait on the phone, so it has to come from the relay once more.
    expect(await cid.receive([addition, early])).toMatchObject([
      { removed_members: [] },
      { event_id: early.id, is_dropped: true },
    ]);
    await ann.sendWelcomes(group, [cid]);
    expect(await cid.hear(early)).toEqual(['where are you?']);
  });

  test('let somebody who was out read the last texts of those who have gone since', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await ann.createGroup([bob, cid]);
    const bye = await bob.say(group, 'bye');
    const removals = [await ann.remove(group, cid), await ann.remove(group, bob)];
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + TEN_DAYS });
    await ann.add(group, cid);
    expect(await cid.hear(bye, ...removals)).toEqual(['bye']);
  });

  test('bring somebody in anew who has changed the group in the same moment', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const addition = await bob.prepareAdd(group, cid);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    await cid.add(group, dan);
    await bob.finish(group, addition);
    await bob.sendWelcomes(group, [cid]);
    await cid.receive([addition]);
    expect(await cid.hear(await bob.say(group, 'anew'))).toEqual(['anew']);
  });

  test('are not forgotten by somebody who is invited anew meanwhile', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const addition = await bob.prepareAdd(group, dan);
    await ann.receive([addition]); // the relay has it, but Bob does not know
    await ann.add(group, bob);
    const again = await bob.finishDue(group);
    await bob.sendWelcomes(group, [dan]);
    await ann.receive([again]);
    expect(await dan.hear(await ann.say(group, 'at last'))).toEqual(['at last']);
    expect(await bob.dueCommit(group)).toBeUndefined();
  });

  test('of somebody whose clock was ahead are no different', async ({ ann, bob, cid }) => {
    const now = Date.now();
    vi.useFakeTimers({ toFake: ['Date'], now: now + 3 * 86_400_000 });
    const group = await ann.createGroup([]);
    const welcome = await inviteOnly(ann, group, cid);
    vi.setSystemTime(now);
    await cid.join(welcome);
    const addition = await ann.add(group, bob);
    expect(await cid.hear(await ann.say(group, 'early'))).toEqual([]);
    expect(await cid.hear(addition)).toEqual(['early']);
    await cid.join(welcome);
    expect(await cid.members(group)).toEqual(keysOf([ann, bob, cid]).sort());
  });

  test.for([
    [
      'left',
      async (_: Phone, group: TestGroup, cid: Phone) => (await cid.engine()).deleteGroup(group.id),
    ],
    [
      'was removed',
      async (ann: Phone, group: TestGroup, cid: Phone) =>
        cid.receive([await ann.remove(group, cid)]),
    ],
  ] as const)(
    'count again after one whose date was far ahead, for somebody who %s',
    async ([, goOut], { ann, bob, cid }) => {
      const now = Date.now();
      vi.useFakeTimers({ toFake: ['Date'], now: now + 365 * 86_400_000 });
      const group = await ann.createGroup([bob, cid]);
      vi.setSystemTime(now);
      await goOut(ann, group, cid);
      vi.setSystemTime(now + 3600_000);
      await ann.add(group, cid);
      expect(await cid.hear(await ann.say(group, 'back'))).toEqual(['back']);
    },
  );

  test('lead nobody who was removed into a false group', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [cid]);
    await bob.receive([await ann.remove(group, cid)]);
    await bob.receive([await ann.remove(group, bob)]);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const welcome = await inviteOnly(cid, group, bob); // Cid goes on alone
    await expect(bob.join(welcome)).rejects.toThrow('Only an admin can invite');
  });

  test('lead nobody into a false group of the same id', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [cid]);
    await bob.receive([await ann.remove(group, cid)]);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const welcome = await inviteOnly(cid, group, bob); // Cid goes on alone
    await expect(bob.join(welcome)).rejects.toThrow('Only an admin can invite');
    expect(await bob.hear(await ann.say(group, 'still here'))).toEqual(['still here']);
  });

  test('for too many are refused before anything is sent', async ({ ann, bob }) => {
    const group = await ann.createGroup([bob]);
    const engine = await ann.engine();
    const crowd = Array.from({ length: 130 }, () => bytesToHex(randomBytes(32)));
    const keyPackages: string[] = [];
    for (const person of crowd) {
      const made = await engine.createKeyPackageForEvent(person, [], '', 1000);
      keyPackages.push(made.encoded_key_package);
    }
    const addFirst = (count: number) =>
      engine.addMembers(group.id, keyPackages.slice(0, count), crowd.slice(0, count));
    const refusal = await addFirst(130).catch((error) => error);
    expect(refusal).toMatchObject({ name: 'LargeGroupError' });
    expect(await ann.dueCommit(group)).toBeUndefined();
    await addFirst(Number(refusal.message) - 2);
  });
});

/** The relay has the commit, and the welcome is about to leave. */
async function inviteOnly(phone: Phone, group: TestGroup, invited: Phone): Promise<Event> {
  await phone.finish(group, await phone.prepareAdd(group, invited));
  const { welcomes } = await (await phone.engine()).getUnsent(group.id);
  const welcome = welcomes.find(({ member_pubkey }) => member_pubkey === invited.publicKey);
  if (!welcome) throw new Error('There is no welcome');
  return phone.welcomeEvent(welcome.welcome_message);
}
