import { afterEach, describe, expect, vi } from 'vitest';
import { keysOf, Phone, type TestGroup, textsOf } from '../../../tests/support/Phone.ts';
import { test } from '../../../tests/support/phones.ts';
import type { Event } from '../../nostr/Event.ts';

afterEach(() => vi.useRealTimers());

function setClock(secondsFromNow: number): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + secondsFromNow * 1000 });
}

describe('an own commit', () => {
  test('counts once the relay has it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const event = await ann.prepareAdd(group, cid);
    const late = await bob.say(group, 'late');
    expect(await ann.members(group)).toEqual(keysOf([ann, bob]).sort());
    await expect(ann.prepareRemove(group, bob)).rejects.toThrow('still on its way');
    expect(await bob.hear(await ann.say(group, 'talk goes on'))).toEqual(['talk goes on']);

    const [change] = await ann.finish(group, event);
    expect(change).toMatchObject({ added_members: [cid.publicKey], removed_members: [] });
    expect(await ann.finish(group, event)).toEqual([]);
    await ann.sendWelcomes(group, [cid]);
    expect(await ann.hear(late)).toEqual(['late']);

    const early = await ann.say(group, 'three of us');
    expect(await bob.hear(early)).toEqual([]);
    expect(textsOf(await bob.receive([event]))).toEqual(['three of us']);
    expect(await cid.hear(await bob.say(group, 'welcome'))).toEqual(['welcome']);
  });

  test('leaves no trace when the relay refuses it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const event = await ann.prepareAdd(group, cid);
    expect(await ann.finish(group, event, false)).toEqual([]);
    expect(await ann.dueCommit(group)).toBeUndefined();
    expect(await bob.hear(await ann.say(group, 'as before'))).toEqual(['as before']);
    await bob.receive([await ann.remove(group, bob)]);
  });

  test('waits for an answer, and its return from the relay is one', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const event = await ann.prepareAdd(group, cid);
    expect([await ann.dueCommit(group), await ann.dueCommit(group)]).toEqual([event, event]);
    expect(await ann.receive([event])).toMatchObject([{ added_members: [cid.publicKey] }]);
    expect(await ann.dueCommit(group)).toBeUndefined();
  });

  test('can be followed even when the relay has wrongly refused it', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const event = await ann.prepareAdd(group, cid);
    await ann.finish(group, event, false);
    await bob.receive([event]);
    await ann.receive([event]);
    expect(await ann.hear(await bob.say(group, 'together'))).toEqual(['together']);
  });
});

describe('two commits at once', () => {
  test.for([
    { first: 'addition', clock: 5 },
    { first: 'removal', clock: -5 },
  ])(
    'the $first counts everywhere, the other is made again',
    async ({ clock }, { ann, bob, cid, dan }) => {
      const group = await ann.createGroup([bob, cid], [bob]);
      const addition = await ann.prepareAdd(group, dan);
      setClock(clock);
      const removal = await bob.prepareRemove(group, cid);
      await ann.finish(group, addition);
      await bob.finish(group, removal);
      const [fromAnn, fromBob] = [await ann.say(group, 'hi Bob'), await bob.say(group, 'hi Ann')];
      await ann.sendWelcomes(group, [dan]);
      expect(await bob.hear(addition, fromAnn)).toEqual(['hi Bob']);
      expect(await ann.hear(removal, fromBob)).toEqual(['hi Ann']);

      await settle([removal, addition], group, [ann, bob, cid, dan]);
      expect(await ann.members(group)).toEqual(keysOf([ann, bob, dan]).sort());
      await expectUnity(group, [ann, bob, dan]);
    },
  );

  test.for([
    { first: 'Ann', clock: 5 },
    { first: 'Bob', clock: -5 },
  ])('both add the same person, who gets in once: $first', async ({ clock }, { ann, bob, cid }) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 });
    const group = await ann.createGroup([bob], [bob]);
    setClock(10);
    const anns = await ann.prepareAdd(group, cid);
    setClock(clock);
    const bobs = await bob.prepareAdd(group, cid);
    await ann.finish(group, anns);
    await bob.finish(group, bobs);
    await ann.sendWelcomes(group, [cid]);
    await bob.sendWelcomes(group, [cid]);
    setClock(10);
    await settle([anns, bobs], group, [ann, bob, cid]);
    await expectUnity(group, [ann, bob, cid]);
  });

  test('whoever follows the invitation that does not count reads what is said meanwhile', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const [bobs, cids] = [await bob.prepareAdd(group, dan), await cid.prepareAdd(group, dan)];
    await cid.finish(group, cids);
    await cid.sendWelcomes(group, [dan]);
    await bob.finish(group, bobs);
    await ann.receive([cids, bobs]);
    const early = await ann.say(group, 'welcome');
    const relay = [cids, bobs, await ann.rename(group, 'Trip with Dan')];
    relay.push(early, await ann.say(group, 'a new name'));
    expect(await dan.hear(...relay)).toEqual([]);
    await bob.sendWelcomes(group, [dan]);
    const waiting = await (await dan.engine()).processStagedMessages(group.id);
    expect(textsOf(waiting).sort()).toEqual(['a new name', 'welcome']);

    const late = await ann.say(group, 'still on its way');
    await settle(relay, group, [ann, bob, cid, dan]);
    expect(await dan.hear(late)).toEqual(['still on its way']);
    await expectUnity(group, [ann, bob, cid, dan]);
  });

  test('whoever came in by another invitation hears what the author wrote before', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const eve = await Phone.create();
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const [anns, bobs] = [await ann.prepareAdd(group, dan), await bob.prepareAdd(group, dan)];
    await bob.finish(group, bobs);
    await bob.sendWelcomes(group, [dan]);
    await ann.finish(group, anns);
    await ann.sendWelcomes(group, [dan]);
    const relay = [anns, bobs];
    await cid.receive(relay);
    const cids = await cid.add(group, eve);
    const hello = await eve.say(group, 'hello to all four');
    await bob.receive(relay);
    const again = await bob.finishDue(group);
    await bob.sendWelcomes(group, [dan]);

    relay.push(again, cids);
    const people = [ann, bob, cid, dan, eve];
    await settle(relay, group, people);
    expect(await dan.members(group)).toEqual(keysOf(people).sort());
    expect(await dan.hear(hello)).toEqual(['hello to all four']);
    await expectUnity(group, people);
  });

  test('whoever was invited by somebody who is removed in the same moment reads on', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const name = await ann.rename(group, 'Picnic');
    const addition = await bob.add(group, dan);
    await cid.receive([addition]);
    const dismissal = await cid.remove(group, bob);
    await dan.receive([dismissal]);
    await bob.receive([name]);
    const again = await bob.finishDue(group);
    await bob.sendWelcomes(group, [dan]);
    await ann.receive([addition, dismissal, again]);
    expect(await dan.hear(await ann.say(group, 'hello'))).toEqual(['hello']);
    expect(await ann.hear(await dan.say(group, 'hello Ann'))).toEqual(['hello Ann']);
  });

  test('whoever is brought in stays, though a removed admin takes back his own invitation later', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const removal = await ann.prepareRemove(group, bob);
    const addition = await bob.add(group, dan);
    await ann.finish(group, removal);
    await cid.receive([removal, addition]);
    const again = await cid.add(group, dan);
    setClock(5);
    const relay = [removal, addition, again];
    await settle(relay, group, [bob, ann, cid, dan]);
    await expectUnity(group, [ann, cid, dan]);
  });

  test('nobody waits for an admin who was removed while bringing them in anew', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob, cid]);
    const removal = await ann.prepareRemove(group, cid);
    const cids = await cid.prepareAdd(group, dan);
    const bobs = await bob.add(group, dan);
    await cid.finish(group, cids);
    await cid.receive([bobs]);
    const anew = await cid.finishDue(group);
    await dan.receive([cids, anew]);
    await ann.finish(group, removal);
    await settle([bobs, cids, anew, removal], group, [cid, ann, bob, dan]);
    await expectUnity(group, [ann, bob, dan]);
  });

  test('whoever was invited by two stays, though one of them is removed while inviting again', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, dan], [bob]);
    const [anns, bobs] = [await ann.prepareAdd(group, cid), await bob.add(group, cid)];
    await ann.finish(group, anns);
    await bob.receive([anns]);
    const again = await bob.dueCommit(group);
    if (!again) throw new Error('Bob has nothing to do');
    const removal = await ann.remove(group, bob);
    await ann.sendWelcomes(group, [cid]);
    setClock(5);
    await bob.finish(group, again);
    await bob.sendWelcomes(group, [cid]);
    await settle([bobs, anns, again, removal], group, [bob, ann, cid, dan]);
    await expectUnity(group, [ann, cid, dan]);
  });

  test.for(['renames the group', 'invites somebody'])(
    'an admin who is back by the one that does not count, and %s at once, comes in all the same',
    async (change, { ann, bob, cid, dan }) => {
      const [eve, fay] = [await Phone.create(), await Phone.create()];
      const group = await ann.createGroup([bob, cid, dan], [cid, dan]);
      const relay = [await ann.remove(group, dan)];
      for (const phone of [bob, cid, dan]) await phone.receive(relay);
      const name = await ann.prepareRename(group, 'Picnic');
      relay.push(await cid.add(group, dan), name);
      await ann.finish(group, name);
      await cid.receive(relay);
      const again = await cid.dueCommit(group);
      if (!again) throw new Error('Cid has nothing to do');
      await cid.finish(group, again);
      setClock(5);
      const isInviting = change === 'invites somebody';
      relay.push(again, await (isInviting ? dan.add(group, eve) : dan.rename(group, 'Picnics')));
      await cid.sendWelcomes(group, [dan]);

      const people = [ann, bob, cid, dan, ...(isInviting ? [eve] : [])];
      await settle(relay, group, people);
      relay.push(await ann.add(group, fay)); // who knows nothing of the way that does not count
      await settle(relay, group, [...people, fay]);
      await expectUnity(group, [...people, fay]);
    },
  );

  test('what another admin has just done is no failure', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    await bob.receive([await ann.rename(group, 'Picnic'), await ann.remove(group, cid)]);
    const engine = await bob.engine();
    await engine.renameGroup(group.id, 'Picnic');
    await engine.removeMembers(group.id, keysOf([cid]));
    expect(await bob.dueCommit(group)).toBeUndefined();
  });

  test('a name that lost does not come back after a later one', async ({ ann, bob }) => {
    const group = await ann.createGroup([bob], [bob]);
    await bob.prepareRename(group, 'Trip to Rome');
    await bob.receive([await ann.rename(group, 'Picnic')]);
    await bob.rename(group, 'Trip to Paris');
    expect(await bob.dueCommit(group)).toBeUndefined();
    expect(await bob.nameOf(group)).toBe('Trip to Paris');
  });

  test.for([
    { first: 'name', renames: 0 },
    { first: 'addition', renames: 1 },
  ])(
    'a new name and an addition both count in the end, the $first first',
    async ({ renames }, { ann, bob, cid, dan }) => {
      const group = await ann.createGroup([bob, cid], [bob]);
      const [renaming, adding] = renames ? [bob, ann] : [ann, bob];
      const name = await renaming.prepareRename(group, 'Picnic');
      const addition = await adding.prepareAdd(group, dan);
      await adding.finish(group, addition);
      const [change] = await renaming.finish(group, name);
      expect(change).toMatchObject({ renamed_by: renaming.publicKey });

      const relay = [addition, name];
      await settle(relay, group, [ann, bob, cid, dan]);
      const people = [ann, bob, cid, dan];
      const names = await Promise.all(people.map((phone) => phone.nameOf(group)));
      expect(names).toEqual(people.map(() => 'Picnic'));
      await expectUnity(group, people);
    },
  );

  test('of three, that of the first admin counts, whatever their dates and the order in which they come', async ({
    ann,
    bob,
    cid,
  }) => {
    const orders = ['abc', 'acb', 'bac', 'bca', 'cab', 'cba'];
    const readers = await Promise.all(orders.map(() => Phone.create()));
    const group = await ann.createGroup([bob, cid, ...readers], [bob, cid]);
    const c = await cid.prepareRemove(group, bob);
    setClock(5);
    const b = await bob.prepareRemove(group, ann);
    setClock(5);
    const a = await ann.prepareRemove(group, cid);
    const commits = new Map(Object.entries({ a, b, c }));
    for (const [i, reader] of readers.entries()) {
      for (const name of orders[i] ?? '') await reader.receive([commits.get(name) ?? a]);
      expect(await reader.members(group)).toEqual(keysOf([ann, bob, ...readers]).sort());
    }
  });

  test('whoever was invited by the later one is heard once they are in', async ({
    ann,
    bob,
    cid,
    dan,
  }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const removal = await ann.remove(group, cid);
    setClock(5);
    const addition = await bob.add(group, dan);
    const early = await dan.say(group, 'early');
    expect(await ann.hear(addition, early)).toEqual([]);
    await bob.receive([removal]);
    const again = await bob.finishDue(group);
    expect(await ann.hear(again)).toEqual(['early']);
    await bob.sendWelcomes(group, [dan]);
    await expectUnity(group, [ann, bob, dan]);
  });

  test('the later one was never answered', async ({ ann, bob, cid, dan }) => {
    const group = await ann.createGroup([bob, cid], [bob]);
    const addition = await ann.prepareAdd(group, dan);
    setClock(5);
    const removal = await bob.remove(group, cid);
    await ann.receive([removal]); // it has no rival yet
    expect(await ann.members(group)).toEqual(keysOf([ann, bob]).sort());
    await settle([removal, addition], group, [ann, bob, dan]); // the relay had the other one after all
    await expectUnity(group, [ann, bob, dan]);
  });
});

describe('a backlog', () => {
  test('with many changes is read to the end, newest first', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const events: Event[] = [];
    for (let round = 0; round < 6; round++) {
      events.push(await ann.say(group, `before ${round}`));
      events.push(await (round % 2 ? ann.remove(group, cid) : ann.add(group, cid)));
    }
    const texts = await bob.hear(...events.toReversed());
    expect(texts.sort()).toEqual([0, 1, 2, 3, 4, 5].map((round) => `before ${round}`));
  });

  test('that comes piece by piece waits for what is missing', async ({ ann, bob, cid }) => {
    const group = await ann.createGroup([bob]);
    const [addition, hello] = [await ann.add(group, cid), await ann.say(group, 'hello')];
    const [removal, goodbye] = [await ann.remove(group, cid), await ann.say(group, 'goodbye')];
    expect(await bob.receive([goodbye, removal])).toEqual([]);
    expect(await bob.receive([hello])).toEqual([]);
    expect(textsOf(await bob.receive([addition]))).toEqual(['hello', 'goodbye']);
  });

  test.for([
    ['many short', 1000, 64],
    ['some long', 46, 87_000],
  ] as const)(
    'of %s pieces of rubbish ends somewhere, and what it displaced is asked for',
    async ([, length, size], { ann, bob, cid }) => {
      const group = await ann.createGroup([bob]);
      const engine = await bob.engine();
      const message = await ann.say(group, 'x');
      const rubbish = Array.from({ length }, (_, i) => ({
        ...message,
        id: i.toString(16).padStart(64, '0'),
        content: 'A'.repeat(size),
      }));
      await engine.processMessageForGroup(rubbish);
      const addition = await ann.add(group, cid);
      const hello = await ann.say(group, 'hello');
      expect(await bob.hear(hello)).toEqual([]);
      const [change, ...others] = await bob.receive([addition]);
      expect(change).toMatchObject({ ask_again_since: addition.createdAt });
      expect([...textsOf(others), ...(await bob.hear(hello))]).toEqual(['hello']);
    },
  );
});

/** All phones read all events and send what is due, until nothing is left to do. */
async function settle(relay: Event[], group: TestGroup, people: Phone[]): Promise<void> {
  for (let isQuiet = false; !isQuiet; ) {
    isQuiet = true;
    for (const phone of people) {
      if (!(await phone.isIn(group))) continue;
      await phone.receive(relay);
      const commit = await phone.dueCommit(group);
      await phone.sendWelcomes(group, people);
      if (!commit) continue;
      isQuiet = false;
      relay.push(commit);
      await phone.finish(group, commit);
    }
  }
}

async function expectUnity(group: TestGroup, members: Phone[]): Promise<void> {
  for (const speaker of members) {
    const event = await speaker.say(group, 'united');
    const listeners = members.filter((phone) => phone !== speaker);
    const heard = await Promise.all(listeners.map((phone) => phone.hear(event)));
    expect(heard).toEqual(listeners.map(() => ['united']));
  }
}
