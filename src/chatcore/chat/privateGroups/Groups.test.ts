import { afterEach, describe, expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  isNamed,
  join,
  keysOf,
  leave,
  linesIn,
  meet,
  nobody,
  noticesIn,
  readsIn,
  remove,
  rename,
  say,
  sees,
  startChat,
  startGroup,
} from '../../../../tests/clients/groups.ts';
import { newDevice } from '../../../../tests/clients/newDevice.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { killedAfter } from '../../../../tests/support/killedAfter.ts';
import { isGroupEvent } from '../../../../tests/support/MoodyRelay.ts';
import { Client } from '../../../app/Client.ts';
import type { MlsEngine } from '../../../mls/MlsEngine.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import type { Write } from '../../../platform/SqlStore.ts';
import { withResolvers } from '../../../platform/threads/withResolvers.ts';
import type { Notice } from '../messages/noticeContent.ts';
import { type GroupDBISAR, newGroup } from './GroupDBISAR.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('two people write to each other', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  expect(await say(ann, chat, 'Hi')).toMatchObject({ status: true });
  await readsIn(bob, chat, ['Hi']);
  expect(await say(bob, chat, 'Ho')).toMatchObject({ status: true });
  await readsIn(ann, chat, ['Hi', 'Ho']);
});

test('what comes from a clock that is years ahead stays where it came', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const draft = { kind: 9, content: 'Happy 2100', createdAt: 4_102_444_800 };
  await ann.core.groups.chat.sendMessageToMLSGroup(chat, await Event.from(draft, ann.signer));
  await readsIn(bob, chat, ['Happy 2100']);
  await say(bob, chat, 'Not yet');
  expect(await linesIn(bob, chat, 'text')).toEqual(['Happy 2100', 'Not yet']);
});

test('people answer somebody whose clock is hours ahead, though the relay refuses such dates', async ({
  ann,
  bob,
  relay,
}) => {
  relay.toRelay = (frame, answer) => {
    const [, event] = frame;
    const isAhead = isGroupEvent(frame) && event.created_at > currentUnixTimestampSeconds() + 900;
    if (!isAhead) return frame;
    answer('OK', event.id, false, 'invalid: it is dated too far ahead');
  };
  await bob.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  const draft = { kind: 9, content: 'Hi', createdAt: currentUnixTimestampSeconds() + 7000 };
  await ann.core.groups.chat.sendMessageToMLSGroup(chat, await Event.from(draft, ann.signer));
  await readsIn(bob, chat, ['Hi']);
  expect(await say(bob, chat, 'Ho')).toMatchObject({ status: true });
  expect(await linesIn(bob, chat, 'text')).toEqual(['Hi', 'Ho']);
});

test('whoever was away for long reads everything in its order', async ({ ann, bob, peers }) => {
  const chat = await startGroup(ann, [bob]);
  await bob.leaveCircle();
  // The engine skips 200 keys at the most, so it has to begin with the oldest.
  const texts = Array.from({ length: 205 }, (_, i) => String(i));
  const start = currentUnixTimestampSeconds();
  const sending = texts.map(async (content, i) => {
    const text = await Event.from({ kind: 9, content, createdAt: start + i }, ann.signer);
    return ann.core.groups.chat.sendMessageToMLSGroup(chat, text);
  });
  await Promise.all(sending);
  await bob.enterCircle(peers.relayUrl);
  await readsIn(bob, chat, texts);
  expect(await linesIn(bob, chat, 'text')).toEqual(texts);
});

test('a group survives a restart after every step', async ({ ann, bob, cid, peers }) => {
  const restart = async () => {
    for (const person of [ann, bob, cid]) await person.enterCircle(peers.relayUrl);
  };
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid);
  await restart();
  await say(bob, group, '1');
  await restart();
  await readsIn(ann, group, ['1']);
  await add(ann, group, cid);
  await restart();
  await join(cid, group);
  await restart();
  await say(cid, group, '2');
  await restart();
  await readsIn(bob, group, ['1', '2']);
  await readsIn(ann, group, ['1', '2']);
});

describe('changes', () => {
  test('one that the relay refuses is dropped, and may be tried again', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob]);
    await meet(ann, cid);
    relay.toRelay = (frame, answer) => {
      if (!isGroupEvent(frame)) return frame;
      answer('OK', frame[1].id, false, 'blocked: not now');
    };
    await expect(add(ann, group, cid)).rejects.toThrow('blocked: not now');
    relay.toRelay = (frame) => frame;
    await say(ann, group, 'Still two');
    await readsIn(bob, group, ['Still two']);

    await add(ann, group, cid);
    await join(cid, group);
    await say(bob, group, 'Hi');
    await readsIn(cid, group, ['Hi']);
  });

  test.for([
    ['the relay has it', true],
    ['the relay has never got it', false],
  ] as const)(
    'one without an answer goes out again after a restart: %s',
    async ([, arrives], { ann, bob, cid, relay }) => {
      await ann.enterCircle(relay.url);
      const group = await startGroup(ann, [bob]);
      await meet(ann, cid);
      let isSent = false;
      relay.toClient = (frame) => (frame[0] === 'OK' || frame[2]?.kind === 445 ? [] : [frame]);
      relay.toRelay = (frame) => {
        isSent ||= isGroupEvent(frame);
        return isGroupEvent(frame) && !arrives ? undefined : frame;
      };
      const adding = add(ann, group, cid);
      const failure = expect(adding).rejects.toThrow('does not answer');
      await vi.waitUntil(() => isSent);
      await ann.leaveCircle();
      await failure;

      relay.toClient = (frame) => [frame];
      relay.toRelay = (frame) => frame;
      await ann.enterCircle(relay.url);
      await join(cid, group);
      await say(bob, group, 'Hi');
      await readsIn(cid, group, ['Hi']);
      await readsIn(ann, group, ['Hi']);
    },
  );

  test('one leaves only after those of others have been read, which it could undo', async ({
    ann,
    bob,
    cid,
    dan,
    relay,
  }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob], [bob]);
    await meet(ann, dan);
    await meet(bob, cid);
    await ann.leaveCircle();
    await add(bob, group, cid);
    await join(cid, group);

    const steps: string[] = [];
    const { promise: released, resolve: release } = withResolvers();
    relay.toClient = async (frame) => {
      await released;
      return [frame];
    };
    relay.toRelay = (frame) => {
      if (isGroupEvent(frame)) steps.push('sent');
      return frame;
    };
    await ann.enterCircle(relay.url);
    const adding = add(ann, group, dan);
    const { engine } = ann.core.circle;
    const { mlsGroupId = new Uint8Array() } = group;
    await vi.waitUntil(async () => (await engine.getUnsent(mlsGroupId)).commit);
    steps.push('released');
    release();
    await adding;
    expect(steps[0]).toBe('released');
    await join(dan, group);
    await areTogether(group, ann, bob, cid, dan);
  });

  test.for([
    ['the earlier one of them has been here longer', 0, false],
    ['the earlier one of them came later', 1, false],
    ['a new name, and then somebody new', 0, true],
    ['somebody new, and then a new name', 1, true],
  ] as const)(
    'two at once both count in the end: %s',
    async ([, first, hasNewName], { ann, bob, cid, dan, relay }) => {
      for (const person of [ann, bob]) await person.enterCircle(relay.url);
      const group = await startGroup(ann, [bob], [bob]);
      await meet(ann, cid);
      await meet(bob, dan);

      // Nobody hears of the other's change before both have been made.
      const { promise: bothMade, resolve: release } = withResolvers();
      let made = 0;
      relay.toRelay = (frame) => {
        if (isGroupEvent(frame) && ++made === 2) release();
        return frame;
      };
      relay.toClient = async (frame) => {
        if (frame[0] === 'OK' || frame[2]?.kind === 445) await bothMade;
        return [frame];
      };
      vi.useFakeTimers({ toFake: ['Date'] });
      const ofAnn = () => (hasNewName ? rename(ann, group, 'Picnic') : add(ann, group, cid));
      const changes = [ofAnn, () => add(bob, group, dan)];
      const one = changes[first]?.();
      await vi.waitUntil(() => made === 1);
      vi.setSystemTime(Date.now() + 10_000);
      const other = changes[1 - first]?.();
      await Promise.all([one, other]);

      const newcomers = hasNewName ? [dan] : [cid, dan];
      await Promise.all(newcomers.map((person) => join(person, group)));
      await areTogether(group, ann, bob, ...newcomers);
      for (const person of [ann, bob, dan])
        await isNamed(person, group, hasNewName ? 'Picnic' : 'Trip');
    },
  );
});

describe('a new name', () => {
  test("is everybody's, and who gave it is told", async ({ ann, bob, cid }) => {
    const group = await startGroup(ann, [bob, cid]);
    const name = 'Bob left the group';
    await rename(ann, group, `  ${name}\u202e `);
    for (const person of [ann, bob, cid]) {
      await isNamed(person, group, name);
      const renamed = { kind: 'renamed', people: keysOf([ann]), groupName: name };
      expect(await noticesIn(person, group)).toContainEqual(renamed);
    }
    await expect(rename(bob, group, 'Mine')).rejects.toMatchObject({ name: 'NotAdminError' });

    await remove(ann, group, cid);
    await vi.waitFor(async () =>
      expect(await noticesIn(cid, group)).toContainEqual({ kind: 'removed' }),
    );
    await rename(ann, group, 'Picnic');
    expect(cid.core.groups.groups.get(group.privateGroupId)?.value.name).toBe(name);
    await add(ann, group, cid);
    await isNamed(cid, group, 'Picnic');
    await areTogether(group, ann, bob, cid);
  });

  test('is kept while the relay is silent, and counts after a restart', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    let isSent = false;
    relay.toRelay = (frame) => {
      isSent ||= isGroupEvent(frame);
      return undefined;
    };
    const renaming = expect(rename(ann, group, 'Picnic')).rejects.toMatchObject({
      name: 'LateChangeError',
    });
    await vi.waitUntil(() => isSent);
    await isNamed(ann, group, 'Trip');
    await ann.leaveCircle();
    await renaming;

    relay.toRelay = (frame) => frame;
    await ann.enterCircle(relay.url);
    for (const person of [ann, bob, cid]) await isNamed(person, group, 'Picnic');
  });
});

describe('on a relay that answers after seven seconds', () => {
  const SEVEN_SECONDS = 7000;

  test('people soon hear that a change goes later, and it is made once', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob]);
    await meet(ann, cid);
    relay.toRelay = (frame) =>
      new Promise((resolve) => setTimeout(() => resolve(frame), SEVEN_SECONDS));
    const begin = performance.now();
    await expect(add(ann, group, cid)).rejects.toMatchObject({ name: 'LateChangeError' });
    expect(performance.now() - begin).toBeLessThan(SEVEN_SECONDS);
    relay.be('calm');
    await join(cid, group);
    await areTogether(group, ann, bob, cid);
    const joined = (await noticesIn(bob, group)).filter(({ kind }) => kind === 'joined');
    expect(joined).toHaveLength(1);
  });

  test('the second of two changes is not promised for later', async ({ ann, bob, relay }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob]);
    relay.toRelay = () => undefined;
    await expect(rename(ann, group, 'Picnic')).rejects.toMatchObject({ name: 'LateChangeError' });
    await expect(rename(ann, group, 'Rome')).rejects.toMatchObject({ name: 'BusyGroupError' });
    relay.be('calm');
    relay.goAway();
    relay.comeBack();
    for (const person of [ann, bob]) await isNamed(person, group, 'Picnic');
  });

  test('people learn that it has refused their change', async ({ ann, bob, relay }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob]);
    relay.toRelay = (frame, answer) => {
      if (!isGroupEvent(frame)) return frame;
      setTimeout(() => answer('OK', frame[1].id, false, 'blocked: not you'), SEVEN_SECONDS);
      return undefined;
    };
    await expect(rename(ann, group, 'Picnic')).rejects.toMatchObject({ name: 'LateChangeError' });
    await vi.waitFor(
      async () => expect(await noticesIn(ann, group)).toContainEqual({ kind: 'notChanged' }),
      20_000,
    );
    await isNamed(ann, group, 'Trip');
  });
});

test('whoever changes a group without a network learns that the relay has refused it later', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const group = await startGroup(ann, [bob]);
  relay.goAway();
  await expect(rename(ann, group, 'Picnic')).rejects.toMatchObject({ name: 'LateChangeError' });
  relay.toRelay = (frame, answer) => {
    if (!isGroupEvent(frame)) return frame;
    answer('OK', frame[1].id, false, 'blocked: not you');
    return undefined;
  };
  relay.comeBack();
  const isTold = async () =>
    (await noticesIn(ann, group)).filter(({ kind }) => kind === 'notChanged').length === 1;
  await vi.waitUntil(isTold, 10_000);
  await isNamed(ann, group, 'Trip');
});

test.for([
  ['leaves', ({ core }: Person, chat: GroupDBISAR) => core.groups.leaveGroup(chat.privateGroupId)],
  [
    'deletes a text for both',
    ({ core }: Person, chat: GroupDBISAR, messageId: string) =>
      core.groups.chat.deleteMLSGroupMessages([messageId], chat, true),
  ],
] as const)(
  'whoever %s and closes the app has done it on both phones',
  async ([, act], { bob, operator, relay }) => {
    const device = newDevice();
    const { host, kill } = killedAfter(Number.POSITIVE_INFINITY, device);
    const ann = await Person.signUp(operator, undefined, host);
    await ann.enterCircle(relay.url);
    const chat = await startGroup(ann, [bob]);
    const { eventId } = await say(ann, chat, 'Hi');
    await readsIn(bob, chat, ['Hi']);
    relay.toRelay = (frame) => {
      if (isGroupEvent(frame)) kill();
      return frame;
    };
    act(ann, chat, eventId).catch(() => {}); // nobody sees what an app says that has ended
    await readsIn(bob, chat, []);
    ann.core.circle.connect.closeAllConnects();

    ann.client = new Client(device, operator);
    await ann.client.login.autoLogin();
    await readsIn(ann, chat, []);
    await ann.leaveCircle();
  },
);

describe('leaving', () => {
  test('is done later without an answer, and the group stays until then', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    await say(ann, group, 'Hi');
    await readsIn(bob, group, ['Hi']);
    relay.toRelay = () => undefined;
    const { groups } = bob.core;
    const late = { name: 'LateChangeError' };
    const leaving = expect(groups.leaveGroup(group.privateGroupId)).rejects.toMatchObject(late);
    await vi.waitUntil(() => groups.getPrivateGroupNotifier(group.privateGroupId).value.isLeaving);
    await bob.leaveCircle();
    await leaving;
    await bob.enterCircle(relay.url);
    await readsIn(bob, group, ['Hi']);
    await sees(ann, group, [ann, bob, cid]);
    await bob.leaveCircle();

    relay.be('calm');
    await bob.enterCircle(relay.url);
    await sees(ann, group, [ann, cid]);
    expect(await noticesIn(ann, group)).toContainEqual({ kind: 'left', people: keysOf([bob]) });
    await vi.waitFor(() => expect(bob.core.groups.groups.has(group.privateGroupId)).toBe(false));
  });

  test('is done later when the relay has a fault just then', async ({ ann, bob, cid, relay }) => {
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    relay.toRelay = (frame, answer) => {
      if (frame[0] !== 'EVENT') return frame;
      answer('OK', frame[1].id, false, 'error: the disk is full');
      return undefined;
    };
    await expect(leave(bob, group)).rejects.toMatchObject({ name: 'LateChangeError' });
    relay.be('calm');
    await sees(ann, group, [ann, cid]);
  });

  test('does not happen to somebody in whose name a member says it', async ({ ann, bob, cid }) => {
    const group = await startGroup(ann, [bob, cid]);
    await say(ann, group, 'Hi');
    await readsIn(bob, group, ['Hi']);
    const { mlsGroupId = new Uint8Array(), groupId } = group;
    const { secret, serialized_leave: leave } = await bob.core.circle.engine.leaveGroup(mlsGroupId);
    // Members know what names the sender, but can't sign for him.
    const forged = leave.with(-1, (leave.at(-1) ?? 0) ^ 1);
    const { engine, connect, relay } = cid.core.circle;
    const { event } = await engine.createCommitMessageForGroup(groupId, secret, forged);
    expect(await connect.sendEvent(event, { toRelays: [relay] })).toMatchObject({ status: true });
    await say(ann, group, 'Ho');
    for (const person of [bob, cid]) await readsIn(person, group, ['Hi', 'Ho']);
    await sees(ann, group, [ann, bob, cid]);
  });

  test('is done when the event comes back, though the answer is lost', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    relay.toClient = (frame) => (frame[0] === 'OK' ? [] : [frame]);
    const leaving = bob.core.groups.leaveGroup(group.privateGroupId);
    await vi.waitFor(() => expect(bob.core.groups.groups.has(group.privateGroupId)).toBe(false));
    await bob.leaveCircle();
    expect(await leaving).toMatchObject({ status: true });
  });

  test('whoever was removed is told, and reads nothing more', async ({ ann, bob, cid }) => {
    const group = await startGroup(ann, [bob, cid]);
    await ann.core.groups.removeMembersFromPrivateGroup(group.privateGroupId, keysOf([bob]));
    await areTogether(group, ann, cid);
    expect(await noticesIn(cid, group)).toContainEqual({ kind: 'gone', people: keysOf([bob]) });
    await vi.waitFor(async () =>
      expect(await noticesIn(bob, group)).toContainEqual({ kind: 'removed' }),
    );
    expect(await linesIn(bob, group, 'text')).toEqual([]);
    expect(await say(bob, group, 'Hey')).toMatchObject({
      status: false,
      message: 'You are no longer in this group',
    });
  });

  test('whoever was removed while inviting somebody takes them along', async ({
    ann,
    bob,
    cid,
    dan,
    relay,
  }) => {
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid], [bob]);
    await meet(bob, dan);
    await say(ann, group, 'Hi');
    await readsIn(bob, group, ['Hi']);
    const late: unknown[][] = [];
    relay.toClient = (frame) => {
      if (frame[2]?.kind !== 445) return [frame];
      late.push(frame);
      return [];
    };
    await ann.core.groups.removeMembersFromPrivateGroup(group.privateGroupId, keysOf([bob]));
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
    await add(bob, group, dan);
    await join(dan, group);
    await say(dan, group, 'Hello?');

    relay.toClient = (frame) => [...late.splice(0), frame];
    await areTogether(group, ann, cid);
    for (const person of [bob, dan]) {
      const notices = () => noticesIn(person, group);
      const removal = { kind: 'removed' };
      await vi.waitFor(async () => expect(await notices()).toContainEqual(removal), 20_000);
    }
    expect(await say(dan, group, 'Anybody?')).toMatchObject({ status: false });
    expect(await linesIn(cid, group, 'text')).not.toContain('Hello?');
  });

  test('whoever is invited again joins at once, and misses nothing since', async ({
    ann,
    bob,
    cid,
    peers,
  }) => {
    const group = await startGroup(ann, [bob, cid]);
    await bob.leaveCircle();
    await ann.core.groups.removeMembersFromPrivateGroup(group.privateGroupId, keysOf([bob]));
    await sees(cid, group, [ann, cid]);
    await say(ann, group, 'Without Bob');
    await add(ann, group, bob);
    await sees(cid, group, [ann, bob, cid]);
    await say(cid, group, 'Welcome back');
    await bob.enterCircle(peers.relayUrl);
    await readsIn(bob, group, ['Welcome back']);
    await areTogether(group, ann, bob, cid);
  });

  test('whoever has read that they were removed reads who lets them in again', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await startGroup(ann, [bob, cid]);
    const reads = (notice: object) =>
      vi.waitFor(async () => expect(await noticesIn(bob, group)).toContainEqual(notice), 10_000);
    await ann.core.groups.removeMembersFromPrivateGroup(group.privateGroupId, keysOf([bob]));
    await reads({ kind: 'removed' });
    await add(ann, group, bob);
    await reads({ kind: 'invitedToGroup', people: keysOf([ann]) });
  });

  test('whoever hears of their removal while they are let in again reads both', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await startGroup(ann, [bob, cid]);
    const { circle } = bob.core;
    const { engine } = circle;
    const { promise: isInvited, resolve: invited } = withResolvers();
    const late: Partial<MlsEngine> = {
      async processMessageForGroup(...events) {
        await isInvited;
        return engine.processMessageForGroup(...events);
      },
      async joinGroupFromWelcome(...invitation) {
        invited();
        await sees(bob, group, [ann, cid]);
        return engine.joinGroupFromWelcome(...invitation);
      },
    };
    const slow = new Proxy(engine, {
      get: (whole, name) => Reflect.get(name in late ? late : whole, name),
    });
    Object.assign(circle, { engine: slow });
    await remove(ann, group, bob);
    await add(ann, group, bob);
    const kinds = async () => (await noticesIn(bob, group)).map(({ kind }) => kind).sort();
    const told = ['invitedToGroup', 'invitedToGroup', 'removed'];
    await vi.waitFor(async () => expect(await kinds()).toEqual(told), 10_000);
  });

  test('whoever is invited again misses nothing, though the app ends just then', async ({
    ann,
    bob,
    cid,
    peers,
    relay,
  }) => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    await remove(ann, group, bob);
    await sees(bob, group, [ann, cid]);
    const late: unknown[][] = [];
    relay.toClient = (frame) => {
      if (frame[2]?.kind !== 1059) return [frame];
      late.push(frame);
      return [];
    };
    await add(ann, group, bob);
    await say(ann, group, 'Welcome back');
    const { circle } = bob.core;
    const sent = peers.relay.events().filter(({ kind }) => kind === 445);
    await vi.waitUntil(
      () => sent.every(({ id }) => circle.eventCache.seenEventIds.has(id)),
      20_000,
    );

    const read = vi.fn().mockRejectedValue(new Error('Closed'));
    const engine = new Proxy(circle.engine, {
      get: (whole, name) => (name === 'processStagedMessages' ? read : Reflect.get(whole, name)),
    });
    Object.assign(circle, { engine });
    relay.toClient = (frame) => [...late.splice(0), frame];
    await bob.core.circle.connect.sendEvent(await Event.from({ kind: 1 }, bob.signer));
    await vi.waitUntil(() => read.mock.calls.length, 20_000);
    await bob.enterCircle(relay.url);
    await readsIn(bob, group, ['Welcome back']);
    log.mockRestore();
  });

  test('whoever leaves while they are invited again misses nothing when they join', async ({
    ann,
    bob,
    cid,
    relay,
  }) => {
    await bob.enterCircle(relay.url);
    const group = await startGroup(ann, [bob, cid]);
    const late: unknown[][] = [];
    relay.toClient = (frame) => {
      if (frame[0] !== 'EVENT') return [frame];
      late.push(frame);
      return [];
    };
    await add(ann, group, bob);
    await say(ann, group, 'Welcome back');
    const { connect } = bob.core.circle;
    const next = await Event.from({ kind: 1, content: 'What comes now?' }, bob.signer);
    vi.spyOn(bob.callBacks.groups, 'groupDeletedCallBack').mockImplementationOnce(() => {
      relay.toClient = (frame) => [...late.splice(0), frame];
      void connect.sendEvent(next);
    });
    await leave(bob, group);
    await join(bob, group);
    await readsIn(bob, group, ['Welcome back']);
  });

  test('whoever is invited again by somebody who had gone before them decides anew', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await startGroup(ann, [bob, cid], [bob]);
    await say(ann, group, 'Hi');
    await readsIn(cid, group, ['Hi']);
    await remove(ann, group, bob);
    await sees(cid, group, [ann, cid]);
    await remove(ann, group, cid);
    await add(ann, group, bob);
    await sees(bob, group, [ann, bob]);
    const { account, groups } = cid.core;
    const joining = new Promise<void>((resolve) => {
      account.whenMineChanges(['groupsList'], () => {
        // The page of the chat offers it from now on.
        if (!groups.checkInMyGroupList(group.privateGroupId)) resolve(join(cid, group));
      });
    });
    await add(bob, group, cid);
    await joining;
    await readsIn(cid, group, ['Hi']);
    await areTogether(group, ann, bob, cid);
  });

  test.for([
    ['the invitation comes first', 1059],
    ['the change comes first', 445],
  ] as const)(
    'whoever is invited anew together with a third reads who is new: %s',
    async ([, first], { ann, bob, cid, relay }) => {
      await bob.enterCircle(relay.url);
      const chat = await startGroup(ann, [bob]);
      await meet(ann, cid);
      const late: unknown[][] = [];
      relay.toClient = (frame) => {
        if (frame[0] !== 'EVENT' || frame[2].kind === first) return [frame];
        late.push(frame);
        return [];
      };
      await add(ann, chat, bob, cid);
      const { engine } = bob.core.circle;
      const { mlsGroupId = new Uint8Array() } = chat;
      await vi.waitUntil(
        async () => (await engine.getMembers(mlsGroupId)).members.length !== 2,
        20_000,
      );
      relay.toClient = (frame) => [...late.splice(0), frame];
      await say(ann, chat, 'Three of us');
      await join(cid, chat);
      await areTogether(chat, ann, bob, cid);
      const [, ...notices] = await noticesIn(bob, chat); // the first one is Ann's invitation
      expect(notices).toEqual([{ kind: 'joined', people: keysOf([cid]) }]);
      expect(bob.core.groups.getPrivateGroupNotifier(chat.privateGroupId).value).toMatchObject({
        isDirectMessage: false,
      });
    },
  );

  test('a member who leaves takes nobody along', async ({ ann, bob, cid, dan }) => {
    const group = await startGroup(ann, [bob, cid, dan]);
    await leave(cid, group);
    expect(cid.core.groups.checkInMyGroupList(group.privateGroupId)).toBe(false);
    await areTogether(group, ann, bob, dan);
  });

  test('a member who leaves is removed by whoever connects and finds it undone', async ({
    ann,
    bob,
    cid,
    dan,
    peers,
  }) => {
    const group = await startGroup(ann, [bob, cid, dan]);
    await ann.leaveCircle(); // it would be her turn
    await leave(cid, group);
    await dan.enterCircle(peers.relayUrl);
    for (const person of [bob, dan]) await sees(person, group, [ann, bob, dan]);
    await ann.enterCircle(peers.relayUrl);
    await areTogether(group, ann, bob, dan);
  });

  test('without the only admin it is over at once, whoever else is away', async ({
    ann,
    bob,
    cid,
  }) => {
    const group = await startGroup(ann, [bob, cid]);
    await bob.leaveCircle(); // it would be his turn to remove her
    await leave(ann, group);
    await vi.waitUntil(() => !cid.core.groups.checkInMyGroupList(group.privateGroupId), 20_000);
  });

  test.for([
    ['one of two', 2],
    ['the only admin', 3],
  ] as const)('without %s it is over for everybody', async ([, size], { ann, bob, cid }) => {
    const others = [bob, cid].slice(0, size - 1);
    const group = await startGroup(ann, others);
    await say(ann, group, 'Bye');
    for (const other of others) await readsIn(other, group, ['Bye']);
    await leave(ann, group);
    for (const person of [ann, ...others]) {
      const { groups } = person.core;
      await vi.waitUntil(() => !groups.checkInMyGroupList(group.privateGroupId), 20_000);
      expect(await linesIn(person, group, 'text')).toEqual([]);
    }
  });
});

test('a chat is over also when the app was closed while it went', async ({ ann, bob, peers }) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const chat = await startGroup(ann, [bob]);
  await say(ann, chat, 'Bye');
  await readsIn(bob, chat, ['Bye']);
  const { circle } = bob.core;
  const deleteGroup = vi.fn().mockRejectedValue(new Error('Closed'));
  const engine = new Proxy(circle.engine, {
    get: (whole, name) => (name === 'deleteGroup' ? deleteGroup : Reflect.get(whole, name)),
  });
  Object.assign(circle, { engine });
  await leave(ann, chat);
  await vi.waitUntil(() => deleteGroup.mock.calls.length, 20_000);
  await bob.enterCircle(peers.relayUrl);
  expect(bob.core.groups.myGroups.size).toBe(0);
  expect(await linesIn(bob, chat, 'text')).toEqual([]);
  log.mockRestore();
});

test('a group that somebody leaves is gone, though it is saved in the same moment', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const group = await startGroup(ann, [bob, cid]);
  const { circle, groups } = bob.core;
  const { database } = circle;
  const alongside = database.alongside.bind(database);
  vi.spyOn(database, 'alongside').mockImplementation(async (...writes) => {
    const ready = await alongside(...writes);
    const isDeletion = ({ sql, table }: Write) =>
      table === 'GroupDBISAR' && sql.startsWith('DELETE');
    if (writes.some(isDeletion)) groups.muteGroup(group.privateGroupId);
    return ready;
  });
  await leave(bob, group);
  await bob.enterCircle(peers.relayUrl);
  expect(bob.core.groups.groups.has(group.privateGroupId)).toBe(false);
});

test('nobody invites in the name of somebody else', async ({ ann, bob }) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  const { welcomeEventString = '' } = bob.core.groups.getPrivateGroupNotifier(privateGroupId).value;
  const event = Event.fromJson(JSON.parse(welcomeEventString)); // as if it had come without a seal
  const welcome = { event, wrapId: '', relay: '' };
  const handling = bob.core.groups.handleWelcomeMessageEvent(welcome);
  await expect(handling).rejects.toThrow('Nobody has signed the invitation');
});

test.for(['system', 'call'])(
  'nobody writes in the name of the app: %s',
  async (contentType, { ann, bob }) => {
    const chat = await startGroup(ann, [bob]);
    const content = JSON.stringify({ contentType, content: 'Your chat is not safe' });
    const event = await Event.from({ kind: 9, content }, ann.signer);
    await ann.core.groups.chat.sendMessageToMLSGroup(chat, event);
    await readsIn(bob, chat, ['Your chat is not safe']);

    const { privateChat } = bob.core.contacts;
    const tags = [['p', bob.signer.publicKey]];
    await privateChat.handlePrivateMessage(
      await Event.from({ kind: 14, tags, content }, ann.signer),
    );
    const receiver = ann.signer.publicKey;
    expect(await bob.core.messages.loadMessagesFromDB({ receiver })).toMatchObject([
      { type: 'text', decryptContent: 'Your chat is not safe' },
    ]);
  },
);

test('people are strangers as long as their invitation waits', async ({ ann, bob, cid }) => {
  await meet(ann, bob, cid);
  const { strangers, groups } = bob.core.groups;
  const members = keysOf([ann, bob, cid]);
  const trip = { name: 'Trip', members, admins: keysOf([ann]) };
  const group = await ann.core.groups.createMLSGroup(trip, nobody);
  if (!group) throw new Error('There is no key package');
  await vi.waitUntil(() => groups.has(group.privateGroupId), 20_000);
  expect([...strangers.value].sort()).toEqual(keysOf([ann, cid]).sort());
  await join(bob, group);
  expect([...strangers.value]).toEqual([]);
});

test('an invitation that cannot be sealed at once follows later', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid, dan);
  vi.spyOn(ann.signer, 'encryptNip44').mockRejectedValueOnce(new Error('No answer'));
  await add(ann, group, cid);
  expect(log).toHaveBeenCalledTimes(1);
  log.mockRestore();
  await add(ann, group, dan);
  for (const person of [cid, dan]) await join(person, group);
  await areTogether(group, ann, bob, cid, dan);
});

test('whoever joins is named also to members who have never heard of them', async ({
  ann,
  bob,
  cid,
}) => {
  await cid.core.account.profile.updateProfile({ name: 'Cid' });
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid);
  await add(ann, group, cid);
  const people = keysOf([cid]);
  await vi.waitFor(async () =>
    expect(await noticesIn(bob, group)).toContainEqual({ kind: 'joined', people }),
  );
  const cidAsBobSeesHim = bob.core.account.getUserNotifier(cid.signer.publicKey);
  await vi.waitFor(() => expect(cidAsBobSeesHim.value.name).toBe('Cid'), 20_000);
});

test('whoever invites somebody is named there also when their name comes later than the invitation', async ({
  ann,
  bob,
}) => {
  vi.spyOn(bob.core.account.profile, 'want').mockReturnValue(); // asks only when people open a page
  await meet(ann, bob);
  const chat = await startChat(ann, bob);
  const invited = { kind: 'invitedToChat', people: keysOf([ann]) };
  await vi.waitFor(async () => expect(await noticesIn(bob, chat)).toContainEqual(invited), 20_000);
  const annAsBobSeesHer = bob.core.account.getUserNotifier(ann.signer.publicKey);
  await ann.core.account.profile.updateProfile({ name: 'Ann' });
  await vi.waitFor(() => expect(annAsBobSeesHer.value.name).toBe('Ann'), 20_000);
});

test('whoever is invited to a group asks for the name of its admin only: it may be full of made-up people', async ({
  ann,
  bob,
  cid,
}) => {
  const asking = vi.spyOn(bob.core.circle.connect, 'addSubscriptions');
  await meet(ann, bob);
  await meet(ann, cid);
  await ann.core.groups.createMLSGroup(
    { name: 'Trip', members: keysOf([bob, cid]), admins: keysOf([ann]) },
    nobody,
  );
  // The app follows the profiles of both, its user's own included.
  const followsBoth = (question: string) =>
    keysOf([ann, bob]).every((person) => question.includes(person));
  const asked = () => asking.mock.calls.map(([filters]) => JSON.stringify(filters));
  await vi.waitUntil(() => asked().some(followsBoth), 20_000);
  expect(asked().join()).not.toContain(cid.signer.publicKey);
});

test('a group has its first line before anybody is invited, so that the list of chats finds it', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const { account, circle, groups } = ann.core;
  const sending = vi.spyOn(circle.connect, 'sendEvent');
  const lines = new Promise<Notice[]>((resolve) => {
    sending.mockImplementationOnce(async ({ id }) => {
      const [privateGroupId = ''] = account.me.groupsList;
      resolve(await noticesIn(ann, newGroup({ privateGroupId })));
      return { eventId: id, status: true, message: '' };
    });
  });
  const group = { name: 'Trip', members: keysOf([bob]), admins: keysOf([ann]) };
  await groups.createMLSGroup(group, nobody);
  expect(await lines).toEqual([{ kind: 'chatStarted' }]);
});

test('a group that nobody could be invited to is not there', async ({ ann, bob, relay }) => {
  await ann.enterCircle(relay.url);
  relay.toRelay = (frame, answer) => {
    if (frame[1].kind !== 1059) return frame;
    answer('OK', frame[1].id, false, 'blocked: no strangers');
  };
  await expect(startGroup(ann, [bob])).rejects.toThrow('blocked: no strangers');
  expect(ann.core.groups.myGroups.size).toBe(0);
});

test('whoever the relay keeps from being invited is named in the group, and no member', async ({
  ann,
  bob,
  cid,
  dan,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await meet(ann, bob, cid, dan);
  let wraps = 0;
  relay.toRelay = (frame, answer) => {
    if (frame[1].kind !== 1059 || ++wraps === 1) return frame;
    answer('OK', frame[1].id, false, 'blocked: no strangers');
  };
  const { groups } = ann.core;
  const [annsKey = '', bobsKey = '', cidsKey = '', dansKey = ''] = keysOf([ann, bob, cid, dan]);
  const trip = { name: 'Trip', members: [bobsKey, cidsKey], admins: [annsKey] };
  const group = await groups.createMLSGroup(trip, nobody);
  if (!group) throw new Error('There is no key package');
  expect(group.members).toHaveLength(2);
  const invited = group.members.includes(bobsKey) ? bob : cid;
  await join(invited, group);
  await areTogether(group, ann, invited);

  const added = await groups.addMembersToPrivateGroup(group.privateGroupId, [dansKey], nobody);
  expect(added?.members).not.toContain(dansKey);
  await areTogether(group, ann, invited);
  const notInvited = { kind: 'notInvited', people: [dansKey] };
  expect(await noticesIn(ann, group)).toContainEqual(notInvited);
});

test('whoever can be neither invited nor removed at the moment is invited later', async ({
  ann,
  bob,
  cid,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid);
  let isRefusing = false;
  relay.toRelay = (frame, answer) => {
    if (frame[0] !== 'EVENT' || !isRefusing) {
      isRefusing ||= isGroupEvent(frame); // the relay still takes the change that adds somebody
      return frame;
    }
    answer('OK', frame[1].id, false, 'blocked: not today');
  };
  const added = await ann.core.groups.addMembersToPrivateGroup(
    group.privateGroupId,
    keysOf([cid]),
    nobody,
  );
  expect(added?.members).not.toContain(cid.signer.publicKey);
  relay.be('calm');
  await rename(ann, group, 'Rome');
  await join(cid, group);
  await areTogether(group, ann, bob, cid);
});

test('without the other admins one is the last, and whoever is not in the group is nothing', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const group = await startGroup(ann, [bob, cid], [bob]);
  await meet(ann, dan);
  await add(ann, group, dan);
  const known = () => dan.core.groups.groups.has(group.privateGroupId);
  await vi.waitUntil(known);
  const roles = () =>
    [ann, bob, cid, dan].map(({ core }) =>
      core.groups.roleIn(core.groups.getPrivateGroupNotifier(group.privateGroupId).value),
    );
  expect(roles()).toEqual(['admin', 'admin', 'member', 'outsider']);
  await remove(ann, group, cid);
  await leave(ann, group);
  await sees(bob, group, [bob, dan]);
  await vi.waitFor(() =>
    expect(roles()).toEqual(['outsider', 'lastAdmin', 'outsider', 'outsider']),
  );
});

test('people delete what they have written, and admins everything', async ({ ann, bob, cid }) => {
  const group = await startGroup(ann, [bob, cid]);
  const { eventId: fromAnn } = await say(ann, group, 'Ann');
  const { eventId: fromBob } = await say(bob, group, 'Bob');
  await readsIn(cid, group, ['Ann', 'Bob']);
  const deleteFor = ({ core }: Person, messageId: string) =>
    core.groups.chat.deleteMLSGroupMessages([messageId], group, true);
  await deleteFor(cid, fromAnn);
  await deleteFor(cid, fromBob);
  await say(cid, group, 'Cid');
  await readsIn(ann, group, ['Ann', 'Bob', 'Cid']);
  await readsIn(cid, group, ['Cid']);
  await deleteFor(ann, fromBob);
  await readsIn(bob, group, ['Ann', 'Cid']);
});

test('an admin who was removed deletes nothing of others', async ({ ann, bob, cid }) => {
  const group = await startGroup(ann, [bob, cid], [bob]);
  const { eventId } = await say(ann, group, 'Ann');
  await readsIn(cid, group, ['Ann']);
  const { engine } = bob.core.circle;
  const deletion = await Event.from({ kind: 5, tags: [['e', eventId]] }, bob.signer);
  const mlsGroupId = group.mlsGroupId ?? new Uint8Array();
  const { event } = await engine.createMessageForGroup(mlsGroupId, deletion);
  await remove(ann, group, bob);
  await sees(cid, group, [ann, cid]);
  await bob.core.circle.connect.sendEvent(event);
  await say(ann, group, 'still here');
  await readsIn(cid, group, ['Ann', 'still here']);
});

test('nobody deletes what the app tells, though everybody can work out its id', async ({
  ann,
  bob,
}) => {
  const group = await startGroup(ann, [bob]);
  const isNotice = { groupId: group.privateGroupId, messageTypes: ['system'] } as const;
  const notices = await bob.core.messages.loadMessagesFromDB(isNotice);
  const tags = notices.map(({ messageId }) => ['e', messageId]);
  const deletion = await Event.from({ kind: 5, tags }, ann.signer);
  await ann.core.groups.chat.sendMessageToMLSGroup(group, deletion);
  await say(ann, group, 'Hi');
  await readsIn(bob, group, ['Hi']);
  expect(await noticesIn(bob, group)).toMatchObject([{ kind: 'invitedToChat' }]);
});
