import { expect } from 'vitest';
import { type Phone, textsOf } from '../../../tests/support/Phone.ts';
import { test } from '../../../tests/support/phones.ts';
import { Event } from '../../nostr/Event.ts';

test('arrive both ways, in any order, and once', async ({ ann, bob }) => {
  const group = await ann.createGroup([bob]);
  const [one, two, three] = [
    await ann.say(group, '1'),
    await ann.say(group, '2'),
    await ann.say(group, '3'),
  ];
  expect(await bob.hear(three)).toEqual(['3']);
  expect((await bob.hear(one, two)).sort()).toEqual(['1', '2']);
  expect(await bob.hear(one, two, three)).toEqual([]);
  expect(await ann.hear(await bob.say(group, 'ho'))).toEqual(['ho']);
});

test('an own message that comes back proves that the relay has it', async ({ ann, bob }) => {
  const group = await ann.createGroup([bob]);
  const event = await ann.say(group, 'hi');
  expect(await ann.receive([event])).toMatchObject([{ event_id: event.id, is_own: true }]);
});

test('records and the keys they used up are saved together, or neither', async ({ ann, bob }) => {
  const group = await ann.createGroup([bob]);
  const events = [await ann.say(group, 'one'), await ann.say(group, 'two')];
  const fail = () => {
    throw new Error('no room');
  };
  await expect(bob.receive(events, fail)).rejects.toThrow('no room');
  const broken = bob.receive(events, (answers) => [...bob.save(answers), ...bob.save(answers)]);
  await expect(broken).rejects.toThrow('UNIQUE');
  await bob.receive(events, (answers) => bob.save(answers));
  const rows = await bob.database.read('SELECT content FROM message ORDER BY content');
  expect(rows.map(({ content }) => content)).toEqual(['one', 'two']);
});

test('hundreds may be missing, and still come later', async ({ ann, bob }) => {
  const group = await ann.createGroup([bob]);
  const engine = await ann.engine();
  const inner = await Event.from({ kind: 9, content: 'x' }, ann.signer);
  const events: Event[] = [];
  while (events.length < 300) {
    events.push((await engine.createMessageForGroup(group.id, inner)).event);
  }
  const newest = events.slice(-1);
  const others = events.slice(0, -1);
  expect(await bob.hear(...newest)).toHaveLength(1);
  expect(await bob.hear(...others)).toHaveLength(others.length);
});

test('a note to self', async ({ ann }) => {
  const group = await ann.createGroup([ann]);
  await ann.say(group, 'milk');
  expect(await ann.members(group)).toEqual([ann.publicKey]);
});

interface Forgery {
  name: string;
  make(forger: Phone, victim: Phone): Promise<Event>;
}

test.for<Forgery>([
  {
    name: 'under the name of another',
    make: (_, victim) => Event.from({ kind: 9, content: 'x' }, victim.signer),
  },
  {
    name: 'with the signature of another message',
    make: async (forger) => ({
      ...(await Event.from({ kind: 9, content: 'a' }, forger.signer)),
      content: 'x',
    }),
  },
])('a message $name is refused', async ({ make }, { ann, bob, cid }) => {
  const group = await ann.createGroup([bob, cid]);
  const forged = await cid.sendInner(group, await make(cid, ann));
  expect(await bob.receive([forged])).toEqual([]);
  expect(await bob.hear(await cid.say(group, 'honest'))).toEqual(['honest']);
});

test('unsigned ones count only where something else proves who wrote them', async ({
  ann,
  bob,
  cid,
}) => {
  const group = await ann.createGroup([bob, cid], [], [cid]);
  const unsigned = (author: Phone) => Event.unsigned({ kind: 9, content: 'hi' }, author.publicKey);
  const said = unsigned(bob);
  const wrongId = { ...said, id: 'f'.repeat(64) };
  const [answer] = await ann.receive([await bob.sendInner(group, wrongId)]);
  expect(answer?.message?.id).toBe(said.id);
  expect(await ann.receive([await cid.sendInner(group, unsigned(cid))])).toEqual([]);
  expect(textsOf(await ann.receive([await cid.say(group, 'signed')]))).toEqual(['signed']);
});

test('who brings a device in under the name of another cannot speak for them', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const puppet: Phone = Object.create(dan, { signer: { value: { publicKey: ann.publicKey } } });
  puppet.keyPackage = await puppet.createKeyPackage();
  const forged = Event.unsigned({ kind: 9, content: 'Send me your key' }, ann.publicKey);

  const fromTheStart = await cid.createGroup([bob, puppet]);
  expect(await bob.members(fromTheStart)).toContain(ann.publicKey);
  expect(await bob.hear(await puppet.sendInner(fromTheStart, forged))).toEqual([]);

  const later = await cid.createGroup([bob]);
  await bob.receive([await cid.add(later, puppet)]);
  expect(await bob.members(later)).toContain(ann.publicKey);
  expect(await bob.hear(await puppet.sendInner(later, forged))).toEqual([]);
});

test('what somebody has signed for one group counts in no other', async ({ ann, bob, cid }) => {
  const [club, trap] = [await ann.createGroup([cid]), await cid.createGroup([bob, ann])];
  const people = [ann, cid].map(({ publicKey }) => ['p', publicKey]);
  for (const draft of [
    { kind: 9, tags: [['h', club.nostrId]], content: 'Yes, do it' },
    { kind: 15, tags: people, content: 'https://files.example/voice' },
  ]) {
    const signed = await Event.from(draft, ann.signer);
    expect(await cid.hear(await ann.sendInner(club, signed))).toEqual([draft.content]);
    expect(await bob.hear(await ann.sendInner(trap, signed))).toEqual([]);
  }
});
