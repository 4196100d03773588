import { afterEach, describe, expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  join,
  meet,
  readsIn,
  say,
  startGroup,
} from '../../../../tests/clients/groups.ts';
import { isGroupEvent, MoodyRelay } from '../../../../tests/support/MoodyRelay.ts';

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

test('whoever was away for long reads everything in its order', async ({ ann, bob, peers }) => {
  const chat = await startGroup(ann, [bob]);
  await bob.leaveCircle();
  const texts = Array.from({ length: 250 }, (_, i) => String(i));
  for (const text of texts) await say(ann, chat, text);
  await bob.enterCircle(peers.relayUrl);
  await readsIn(bob, chat, texts);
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
    peers,
  }) => {
    const relay = await MoodyRelay.start(peers.relayUrl);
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
    async ([, arrives], { ann, bob, cid, peers }) => {
      const relay = await MoodyRelay.start(peers.relayUrl);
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

  test.for([
    ['the earlier one of them has been here longer', 0],
    ['the earlier one of them came later', 1],
  ] as const)(
    'two at once both count in the end: %s',
    async ([, first], { ann, bob, cid, dan, peers }) => {
      const relay = await MoodyRelay.start(peers.relayUrl);
      for (const person of [ann, bob]) await person.enterCircle(relay.url);
      const group = await startGroup(ann, [bob], [bob]);
      await meet(ann, cid);
      await meet(bob, dan);

      // Nobody hears of the other's change before both have been made.
      let release = () => {};
      const bothMade = new Promise<void>((resolve) => {
        release = resolve;
      });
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
      const changes = [() => add(ann, group, cid), () => add(bob, group, dan)];
      const one = changes[first]?.();
      await vi.waitUntil(() => made === 1);
      vi.setSystemTime(Date.now() + 10_000);
      const other = changes[1 - first]?.();
      await Promise.all([one, other]);

      await Promise.all([join(cid, group), join(dan, group)]);
      await areTogether(group, ann, bob, cid, dan);
    },
  );
});
