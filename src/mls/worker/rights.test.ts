import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { type ClientState, createCommit, encodeMlsMessage, type Proposal } from 'ts-mls';
import { afterEach, describe, expect, vi } from 'vitest';
import { keysOf, Phone, type TestGroup } from '../../../tests/support/Phone.ts';
import { test } from '../../../tests/support/phones.ts';
import type { Event } from '../../nostr/Event.ts';
import { EngineTable } from './EngineTable.ts';
import { Group } from './Group.ts';
import { encodeGroupData, type GroupData, groupDataOf } from './groupData.ts';
import { newSigningKey, sealGroupEvent } from './groupEvent.ts';
import { readKeyPackage } from './KeyPackages.ts';
import { identity, leavesOf } from './members.ts';
import { loadSuite } from './suite.ts';

afterEach(() => vi.useRealTimers());

interface Forgery {
  createdAt?: number;
  proposals?: (state: ClientState) => Proposal[];
  change?: (state: ClientState) => ClientState;
}

/** Makes a commit as a changed program would, without checking whether it is allowed. */
async function forgeCommit(
  phone: Phone,
  { id }: TestGroup,
  { createdAt, proposals = () => [], change = (state) => state }: Forgery,
): Promise<Event> {
  const group = await Group.load(bytesToHex(id), new EngineTable(phone.database));
  if (!group) throw new Error('The group is not on this phone');
  const state = change(await group.state());
  const signingKey = newSigningKey();
  const { commit } = await createCommit(
    { state, cipherSuite: await loadSuite() },
    { extraProposals: proposals(state), authenticatedData: hexToBytes(signingKey.public) },
  );
  return sealGroupEvent(group.address, encodeMlsMessage(commit), { signingKey, createdAt });
}

/** An admin removes a member, and brings in a phone of their own under the same name. */
async function exchangeFor(admin: Phone, group: TestGroup, victim: Phone) {
  const double = await Phone.create();
  const made = await (await double.engine()).createKeyPackageForEvent(
    victim.publicKey,
    [],
    '',
    1000,
  );
  await (await admin.engine()).addMembers(group.id, [made.encoded_key_package], [victim.publicKey]);
  const exchange = await admin.finishDue(group);
  const { welcomes } = await (await admin.engine()).getUnsent(group.id);
  for (const { welcome_message } of welcomes)
    await double.join(admin.welcomeEvent(welcome_message));
  return { double, exchange };
}

const removal = (victim: Phone) => (state: ClientState) =>
  leavesOf(state)
    .filter(({ member }) => member === victim.publicKey)
    .map(({ index }): Proposal => ({ proposalType: 'remove', remove: { removed: index } }));

const newData =
  (changes: Partial<GroupData>) =>
  (state: ClientState): Proposal[] => {
    const groupContextExtensions = {
      extensions: encodeGroupData({ ...groupDataOf(state), ...changes }),
    };
    return [{ proposalType: 'group_context_extensions', groupContextExtensions }];
  };

const newAdmins = (...admins: Phone[]) => newData({ admin_pubkeys: keysOf(admins) });

describe('a member who is no admin cannot', () => {
  test.for<{ name: string; forge: (dan: Phone, cid: Phone, bob: Phone) => Forgery }>([
    {
      name: 'add somebody',
      forge: (dan) => ({
        proposals: () => [
          { proposalType: 'add', add: { keyPackage: readKeyPackage(dan.keyPackage) } },
        ],
      }),
    },
    { name: 'remove somebody', forge: (_, cid) => ({ proposals: removal(cid) }) },
    {
      name: 'make himself admin',
      forge: (_, __, bob) => ({
        proposals: newAdmins(bob),
      }),
    },
    { name: 'rename the group', forge: () => ({ proposals: newData({ name: 'Mine' }) }) },
    { name: 'begin a new epoch', forge: () => ({}) },
  ])('$name', async ({ forge }, { ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid]);
    await expect(bob.prepareAdd(group, dan)).rejects.toThrow('Only an admin');
    await expect(bob.prepareRemove(group, cid)).rejects.toThrow('Only an admin');
    await expect(bob.prepareRename(group, 'Mine')).rejects.toThrow('Only an admin');

    const forged = await forgeCommit(bob, group, forge(dan, cid, bob));
    expect(await ann.receive([forged])).toEqual([]);
    expect(await cid.receive([forged])).toEqual([]);
    expect(await ann.members(group)).toEqual(keysOf([ann, bob, cid]).sort());
    expect(await ann.nameOf(group)).toBe('trip');
    expect(await cid.hear(await ann.say(group, 'all here'))).toEqual(['all here']);
  });
});

test('a member cannot undo what admins did after somebody had left', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const group = await ann.createGroup([bob, cid, dan]);
  const departure = await dan.leave(group);
  const rival = await forgeCommit(bob, group, { createdAt: 1, proposals: removal(dan) });
  const change = await cid.removeDeparted(group, departure);
  await ann.receive([departure, change]);
  const dismissal = await ann.remove(group, cid);
  expect(await ann.receive([rival])).toEqual([]);
  await bob.receive([departure, rival, change, dismissal]);
  for (const phone of [ann, bob]) {
    expect(await phone.members(group)).toEqual(keysOf([ann, bob]).sort());
  }
});

test('nobody can take the place of another member', async ({ ann, bob, cid }) => {
  const group = await ann.createGroup([bob, cid], [bob]);
  const asCid = (state: ClientState): ClientState => ({
    ...state,
    ratchetTree: state.ratchetTree.map((node, position) =>
      node?.nodeType === 'leaf' && position === state.privatePath.leafIndex * 2
        ? { ...node, leaf: { ...node.leaf, credential: identity(cid.publicKey) } }
        : node,
    ),
  });
  const forged = await forgeCommit(bob, group, { change: asCid });
  expect(await ann.receive([forged])).toEqual([]);
  expect(await ann.members(group)).toEqual(keysOf([ann, bob, cid]).sort());
});

describe('a removed member', () => {
  test('reads and writes nothing more', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid]);
    const removal = await ann.remove(group, cid);
    await bob.receive([removal]);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3600_000 });
    const late = await cid.say(group, 'I am still here');
    expect(await bob.receive([late])).toEqual([]);

    const [change] = await cid.receive([removal]);
    expect(change?.removed_members).toEqual([cid.publicKey]);
    await expect(cid.say(group, 'x')).rejects.toThrow('no longer in this group');
    const secret = await ann.say(group, 'without Cid');
    expect(await bob.hear(secret)).toEqual(['without Cid']);
    expect(await cid.hear(secret)).toEqual([]);
  });

  test('does not write on with dates from before it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid]);
    const [onItsWay, dated] = [await cid.say(group, 'on its way'), await cid.say(group, 'dated')];
    await ann.remove(group, cid);
    expect(await ann.hear(onItsWay)).toEqual(['on its way']);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3600_000 });
    expect(await ann.hear(dated)).toEqual([]);
  });

  test('hears of it, also when somebody else gets the same place', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid]);
    const keyPackage = readKeyPackage(dan.keyPackage);
    const exchange = await forgeCommit(ann, group, {
      proposals: (state) => [...removal(cid)(state), { proposalType: 'add', add: { keyPackage } }],
    });
    for (const phone of [bob, cid]) {
      const [change] = await phone.receive([exchange]);
      expect(change?.removed_members).toEqual([cid.publicKey]);
    }
  });

  test('cannot undo it with a commit of an earlier date', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([cid, bob]);
    await bob.receive([await cid.leave(group)]); // Cid may remove others who leave, but nobody else does
    const removal = await ann.remove(group, cid);
    await bob.receive([removal]);
    const forged = await forgeCommit(cid, group, { createdAt: removal.createdAt - 100 });
    expect(await bob.receive([forged])).toEqual([]);
    expect(await bob.hear(await ann.say(group, 'without Cid'))).toEqual(['without Cid']);
  });
});

describe('an admin who has been removed does not take the group back', () => {
  const early = { createdAt: 1 };

  test('with a commit of an earlier date', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const revenge = await forgeCommit(bob, group, { ...early, proposals: removal(ann) });
    const dismissal = await ann.remove(group, bob);
    for (const phone of [ann, cid]) {
      await phone.receive([dismissal]);
      expect(await phone.receive([revenge])).toEqual([]);
      expect(await phone.members(group)).toEqual(keysOf([ann, cid]).sort());
    }
    expect(await cid.hear(await ann.say(group, 'without Bob'))).toEqual(['without Bob']);
  });

  test.for([
    { maker: 'he', isCidAdmin: false },
    { maker: 'an admin behind him', isCidAdmin: true },
    { maker: 'a member', isCidAdmin: false },
  ])(
    'with a rival of what $maker did before',
    async ({ maker, isCidAdmin }, { ann, bob, cid, dan }) => {
      const group = await ann.createGroup([bob, cid, dan], isCidAdmin ? [bob, cid] : [bob]);
      const revenge = await forgeCommit(bob, group, { ...early, proposals: removal(ann) });
      const departure = await dan.leave(group);
      const change = await (maker === 'he' ? bob : cid).removeDeparted(group, departure);
      await ann.receive([departure, change]);
      const dismissal = await ann.remove(group, bob);
      for (const phone of [ann, cid]) {
        await phone.receive([departure, change, dismissal]);
        expect(await phone.receive([revenge])).toEqual([]);
        expect(await phone.members(group)).toEqual(keysOf([ann, cid]).sort());
      }
    },
  );

  test('by putting himself first', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const dismissal = await ann.prepareRemove(group, bob);
    const coup = await forgeCommit(bob, group, { ...early, proposals: newAdmins(bob) });
    expect(await cid.receive([coup])).toHaveLength(1);
    await cid.receive([dismissal]);
    expect(await cid.members(group)).toEqual(keysOf([ann, cid]).sort());
  });

  test('under the name of somebody who stands before him', async ({ ann, bob, cid, dan }) => {
    const eve = await Phone.create();
    const group = await ann.createGroup([bob, cid, dan, eve], [bob, cid]);
    const { double, exchange } = await exchangeFor(bob, group, ann);
    const coup = [exchange, await double.remove(group, cid)];

    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const change = await cid.remove(group, eve);
    await ann.receive([change]);
    const dismissal = await ann.remove(group, bob);
    await dan.receive([change, dismissal, ...coup]);
    expect(await dan.members(group)).toEqual(keysOf([ann, cid, dan]).sort());
  });

  test('nor ends it by leaving in the name of another one', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const { double, exchange } = await exchangeFor(bob, group, ann);
    const departure = await double.leave(group);
    await cid.receive([await ann.remove(group, bob)]);
    expect(await cid.receive([exchange, departure])).toEqual([]);
    expect(await cid.dueCommit(group)).toBeUndefined();
  });

  test('by inviting people whose phones have not heard of it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const dismissal = await ann.remove(group, bob);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    await bob.add(group, cid);
    const secret = await ann.say(group, 'without Bob');
    // Cid still takes Bob for a member, and reads him wherever he writes.
    expect(await cid.hear(await bob.say(group, 'with Bob'))).toEqual(['with Bob']);
    expect(await cid.hear(dismissal, secret)).toEqual(['without Bob']);
    expect(await bob.hear(await cid.say(group, 'not for Bob'))).toEqual([]);
    expect(await cid.members(group)).toEqual(keysOf([ann, cid]).sort());
    // Nor does the invitation count later.
    const [change] = await cid.receive([await ann.remove(group, cid)]);
    expect(change?.removed_members).toEqual([cid.publicKey]);
    expect(await cid.isIn(group)).toBe(false);
  });
});

test('an admin does not bring in more people than a group can have', async ({ ann, bob, cid }) => {
  const group = await ann.createGroup([bob]);
  const engine = await cid.engine();
  const bringIn = async (count: number): Promise<Event> => {
    const people = Array.from({ length: count }, () => newSigningKey().public);
    const made = people.map((key) => engine.createKeyPackageForEvent(key, [], '', 1000));
    const keyPackages = (await Promise.all(made)).map((one) =>
      readKeyPackage(one.encoded_key_package),
    );
    const proposals = () =>
      keyPackages.map((keyPackage): Proposal => ({ proposalType: 'add', add: { keyPackage } }));
    return forgeCommit(ann, group, { proposals });
  };
  expect(await bob.receive([await bringIn(127)])).toEqual([]);
  expect(await bob.receive([await bringIn(126)])).toHaveLength(1);
});

test('an admin does not lead those away who were removed together with him', async ({
  ann,
  bob,
  cid,
}) => {
  const group = await ann.createGroup([bob, cid], [bob]);
  await cid.receive([await ann.remove(group, bob, cid)]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  await bob.add(group, cid);
  expect(await cid.isIn(group)).toBe(false);
});

describe('an admin who invites somebody while being removed', () => {
  test('does not write on in the group, nor do the invited', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const removal = await ann.remove(group, bob);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const addition = await bob.add(group, dan);
    vi.setSystemTime(Date.now() + 3600_000);
    const texts = [await bob.say(group, 'still here'), await dan.say(group, 'hello')];
    expect(await cid.hear(removal, addition, ...texts)).toEqual([]);
  });

  test('takes the invitation back', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const removal = await ann.remove(group, bob);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const addition = await bob.add(group, dan);
    await bob.receive([removal]);
    const taken = await bob.finishDue(group);
    expect(await bob.dueCommit(group)).toBeUndefined();
    expect(await dan.receive([taken])).toMatchObject([{ removed_members: [dan.publicKey] }]);
    expect(await cid.receive([removal, addition, taken])).toHaveLength(1);
    expect(await cid.hear(await ann.say(group, 'two left'))).toEqual(['two left']);
  });
});

describe('somebody whose inviter never hears of their own removal', () => {
  test.for([
    { who: 'the first admin', isAnnAway: false },
    { who: 'another one, when the first is away,', isAnnAway: true },
  ])('hears from $who that they are out', async ({ isAnnAway }, { ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const removal = await ann.prepareRemove(group, cid);
    const addition = await cid.add(group, dan);
    await ann.finish(group, removal);
    await bob.receive([removal, addition]);
    await ann.receive([addition]);
    expect(await bob.dueCommit(group)).toBeUndefined();
    const admin = isAnnAway ? bob : ann;
    await (await admin.engine()).removeDeparted(group.id);
    const taken = await admin.finishDue(group);
    expect(await admin.dueCommit(group)).toBeUndefined();
    expect(await dan.receive([taken])).toMatchObject([{ removed_members: [dan.publicKey] }]);
    expect(await bob.hear(taken, await ann.say(group, 'two left'))).toEqual(['two left']);
  });

  test('hears it also where the inviter was removed, too', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const name = await bob.rename(group, 'Picnic');
    const addition = await cid.add(group, dan);
    await ann.receive([addition]);
    const relay = [addition, await ann.remove(group, cid), name];
    await ann.receive([name]); // it counts instead of the addition, so Cid has to be removed once more
    for (let due = await ann.dueCommit(group); due; due = await ann.dueCommit(group)) {
      await ann.finish(group, due);
      relay.push(due);
    }
    for (const phone of [bob, cid, dan]) await phone.receive(relay);
    expect(await cid.dueCommit(group)).toBeUndefined();
    expect(await dan.isIn(group)).toBe(false);
    expect(await ann.members(group)).toEqual(keysOf([ann, bob]).sort());
    expect(await bob.hear(await ann.say(group, 'two left'))).toEqual(['two left']);
  });

  test('hears nothing where the inviter goes on for ever', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const removal = await ann.remove(group, bob);
    const keyPackage = readKeyPackage(dan.keyPackage);
    const proposals = (): Proposal[] => [{ proposalType: 'add', add: { keyPackage } }];
    for (let i = 0; i < 10; i++)
      await ann.receive([await forgeCommit(bob, group, { proposals, createdAt: i })]);
    const answers: Event[] = [];
    for (let due = await ann.dueCommit(group); due; due = await ann.dueCommit(group)) {
      await ann.finish(group, due);
      answers.push(due);
    }
    expect(answers).toHaveLength(8);
    expect(await cid.hear(removal, await ann.say(group, 'two left'))).toEqual(['two left']);
  });

  test('gets no removal that would bring the inviter back', async ({ ann, bob, cid, dan }) => {
    const [eve, fay] = [await Phone.create(), await Phone.create()];
    const group = await ann.createGroup([bob, cid, dan, eve], [bob]);
    const departure = await dan.leave(group);
    const early = await eve.removeDeparted(group, departure);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    const late = await cid.removeDeparted(group, departure);
    await ann.receive([departure, late]);
    const relay = [departure, late, await ann.remove(group, bob), early];
    await bob.receive([departure, early]);
    relay.push(await bob.add(group, fay));
    await ann.receive(relay);
    const due = await ann.dueCommit(group);
    if (due) await ann.finish(group, due);
    expect(await ann.members(group)).toEqual(keysOf([ann, cid, eve]).sort());
  });
});

test('a commit cannot be dated anew by others', async ({ ann, bob, cid, dan }) => {
  const group = await ann.createGroup([bob, cid], [bob]);
  const addition = await ann.prepareAdd(group, dan);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  const removal = await bob.prepareRemove(group, cid);
  await ann.finish(group, addition);
  // Cid, who knows the keys of the epoch, sends it again as if it had come first.
  const known = await Group.load(bytesToHex(group.id), new EngineTable(cid.database));
  if (!known) throw new Error('The group is not on this phone');
  const { openGroupEvent } = await import('./groupEvent.ts');
  const { encodePrivateMessage } = await import('./mlsMessages.ts');
  const opened = openGroupEvent(removal.content, known.notes.epochs);
  if (!opened) throw new Error('The commit is of another epoch');
  const bytes = encodePrivateMessage(opened.message);
  const again = sealGroupEvent(known.address, bytes, { createdAt: 1 });
  expect(await ann.receive([again])).toEqual([]);
  expect(await ann.members(group)).toContain(dan.publicKey);
});

describe('a member who leaves', () => {
  test('is removed by the first who stays', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid, dan], [dan]);
    const departure = await cid.leave(group);
    for (const phone of [ann, bob, dan]) await phone.receive([departure]);
    expect(await bob.dueCommit(group)).toBeUndefined();
    expect(await dan.dueCommit(group)).toBeUndefined();
    expect(await bob.hear(await dan.say(group, 'talk goes on'))).toEqual(['talk goes on']);

    const commit = await ann.finishDue(group);
    const [change] = await bob.receive([commit]);
    const left = [cid.publicKey];
    expect(change).toMatchObject({ removed_members: left, left_members: left });
  });

  test('is removed by somebody whose commit may come before the news', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await bob.createGroup([ann, cid, dan]);
    const second = await bob.leave(group); // the only admin: others have to do it
    await ann.receive([second]);
    const commit = await ann.finishDue(group);
    expect(await dan.receive([commit])).toEqual([]);
    expect(await dan.receive([second])).toMatchObject([
      { leaving_members: [bob.publicKey] },
      { removed_members: [bob.publicKey] },
    ]);
    expect(await dan.hear(await ann.say(group, 'three left'))).toEqual(['three left']);
  });

  test('is removed by anybody who finds it undone', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid, dan]);
    const departure = await cid.leave(group);
    // Ann, whose turn it is, is away. Two others notice it at the same time.
    const removals = [await dan.removeDeparted(group, departure)];
    removals.push(await bob.removeDeparted(group, departure));
    for (const phone of [ann, bob, dan]) {
      const changes = await phone.receive([departure, ...removals]);
      for (const { removed_members: removed, left_members } of changes)
        if (removed?.length) expect(left_members).toEqual(removed);
      expect(await phone.dueCommit(group)).toBeUndefined();
      expect(await phone.members(group)).toEqual(keysOf([ann, bob, dan]).sort());
    }
    for (const phone of [ann, bob])
      expect(await dan.hear(await phone.say(group, 'x'))).toHaveLength(1);
  });

  test("is removed with an admin's next change", async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [cid]);
    const departure = await bob.leave(group);
    const addition = await ann.add(group, dan); // Ann has not heard yet
    await cid.receive([departure, addition]);
    expect(await cid.dueCommit(group)).toBeUndefined();
    await ann.receive([departure]);
    const removal = await ann.finishDue(group);
    const changes = await Promise.all([cid, dan].map((phone) => phone.receive([removal])));
    expect(changes.flat().map((change) => change.removed_members)).toEqual([
      [bob.publicKey],
      [bob.publicKey],
    ]);
  });
});
