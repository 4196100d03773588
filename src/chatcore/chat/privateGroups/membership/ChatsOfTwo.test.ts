import { expect, onTestFinished, vi } from 'vitest';
import { enterHosted, test } from '../../../../../tests/clients/clients.ts';
import {
  areTogether,
  join,
  keysOf,
  meet,
  onNewPhone,
  readsIn,
  say,
  startChat,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';

/** The newest version. */
function recordOf({ core }: Person, { privateGroupId }: GroupDBISAR): GroupDBISAR {
  return core.groups.getPrivateGroupNotifier(privateGroupId).value;
}

/** Where `person` writes to the other one, and whereto the older chat leads. */
async function wayTo(person: Person, other: Person, older: GroupDBISAR) {
  const { chatsOfTwo } = person.core.groups;
  const [otherKey = ''] = keysOf([other]);
  const found = await chatsOfTwo.find(otherKey);
  const newer = chatsOfTwo.findNewer(recordOf(person, older));
  return [found?.privateGroupId, newer?.privateGroupId];
}

/** On everybody's clock. */
function waitFiveSeconds(): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  onTestFinished(() => void vi.useRealTimers());
}

test('whoever joins shows it, also when the relay is away just then, and the app ends', async ({
  ann,
  bob,
  peers,
  relay,
}) => {
  await bob.enterCircle(relay.url);
  await meet(ann, bob);
  const chat = await startChat(ann, bob);
  relay.toRelay = () => undefined;
  await join(bob, chat);
  expect(recordOf(ann, chat).isUnanswered).toBe(true);
  await ann.enterCircle(peers.relayUrl);
  expect(recordOf(ann, chat).isUnanswered).toBe(true);

  await bob.leaveCircle();
  relay.toRelay = (frame) => frame;
  await bob.enterCircle(relay.url);
  await vi.waitFor(() => expect(recordOf(ann, chat).isUnanswered).toBe(false), 20_000);
  await ann.enterCircle(peers.relayUrl);
  expect(recordOf(ann, chat).isUnanswered).toBe(false);
});

test('a chat is found again before the relay has answered: nobody begins another one', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await meet(ann, bob);
  relay.toRelay = (frame) => (frame[0] === 'EVENT' ? undefined : frame);
  const starting = startChat(ann, bob);
  const { chatsOfTwo } = ann.core.groups;
  await vi.waitFor(() => expect(chatsOfTwo.hasAny(bob.signer.publicKey)).toBe(true));
  const found = await chatsOfTwo.find(bob.signer.publicKey);
  relay.be('calm');
  expect(found).toMatchObject({ privateGroupId: (await starting).privateGroupId });
});

test('somebody with a new phone is found in a new chat, to which the old one leads', async ({
  ann,
  bob,
}) => {
  const newBob = await onNewPhone(bob);
  const old = await startGroup(ann, [bob]);
  await areTogether(old, ann, bob);
  await bob.leaveCircle();
  waitFiveSeconds();
  expect(await wayTo(ann, bob, old)).toEqual([old.privateGroupId, undefined]);

  await meet(ann, newBob);
  expect(await wayTo(ann, bob, old)).toEqual([undefined, undefined]);
  const recent = await startChat(ann, newBob);
  expect(await wayTo(ann, bob, old)).toEqual([old.privateGroupId, undefined]);
  await join(newBob, recent);
  const { privateGroupId } = recent;
  await vi.waitFor(async () =>
    expect(await wayTo(ann, bob, old)).toEqual([privateGroupId, privateGroupId]),
  );
  await areTogether(recent, ann, newBob);
});

test('a new phone in a hosted circle is found without a link', async ({ ann, bob, peers }) => {
  await enterHosted(peers, ann, bob);
  const old = await startGroup(ann, [bob]);
  const { privateGroupId } = old;
  await areTogether(old, ann, bob);
  expect(await wayTo(ann, bob, old)).toEqual([privateGroupId, undefined]);
  const { chatsOfTwo } = ann.core.groups;
  const mayBeMissedIn = (chat: GroupDBISAR) => chatsOfTwo.hasNewPhone(recordOf(ann, chat));
  expect(await mayBeMissedIn(old)).toBe(false);
  waitFiveSeconds();

  const newBob = await onNewPhone(bob);
  await vi.waitFor(async () => expect(await wayTo(ann, bob, old)).toEqual([undefined, undefined]));
  expect(await mayBeMissedIn(old)).toBe(true);
  const recent = await startChat(ann, newBob);
  // The old chat stays open until it is certain that he reads the new one.
  expect(await wayTo(ann, bob, old)).toEqual([recent.privateGroupId, undefined]);
  expect([await mayBeMissedIn(old), await mayBeMissedIn(recent)]).toEqual([true, false]);
  await join(newBob, recent);
  await areTogether(recent, ann, newBob);
  expect(await wayTo(ann, bob, old)).toEqual([recent.privateGroupId, recent.privateGroupId]);
});

test('whoever is invited from a new phone is led there by the old chat, too', async ({
  ann,
  bob,
}) => {
  const newBob = await onNewPhone(bob);
  const old = await startGroup(bob, [ann]);
  await areTogether(old, ann, bob);
  await bob.leaveCircle();
  waitFiveSeconds();
  const { chatsOfTwo } = ann.core.groups;
  const mayBeMissed = () => chatsOfTwo.hasNewPhone(recordOf(ann, old));
  expect(await mayBeMissed()).toBe(false);

  await meet(ann, newBob);
  const recent = await startChat(newBob, ann);
  await vi.waitUntil(() => ann.core.groups.groups.has(recent.privateGroupId), 20_000);
  expect(await mayBeMissed()).toBe(true);
  expect(await wayTo(ann, bob, old)).toEqual([recent.privateGroupId, undefined]);
});

test('members learn that a group is not on its admin’s new phone, until they hear from the old one there', async ({
  ann,
  bob,
  cid,
}) => {
  const newAnn = await onNewPhone(ann);
  await areTogether(await startGroup(bob, [ann]), ann, bob);
  const group = await startGroup(ann, [bob, cid]);
  await areTogether(group, ann, bob, cid);
  const { chatsOfTwo } = bob.core.groups;
  const missing = (one: GroupDBISAR) => chatsOfTwo.findAdminOnNewPhone(recordOf(bob, one));
  expect(await missing(group)).toBeUndefined();
  waitFiveSeconds();

  const chat = await startGroup(bob, [newAnn]);
  await areTogether(chat, newAnn, bob);
  expect(await missing(group)).toBe(ann.signer.publicKey);
  waitFiveSeconds();
  const next = await startGroup(newAnn, [bob, cid]);
  expect(await missing(next)).toBeUndefined();

  await say(ann, group, 'I have found it again');
  await vi.waitFor(async () => expect(await missing(group)).toBeUndefined());
});

test('a new chat with somebody can be written in, though their clock was ahead at the last one', async ({
  ann,
  bob,
  peers,
}) => {
  const newBob = await onNewPhone(bob);
  await meet(ann, bob);
  await ann.leaveCircle();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  const old = await startChat(bob, ann);
  vi.useRealTimers();
  await ann.enterCircle(peers.relayUrl);
  await vi.waitUntil(() => ann.core.groups.groups.has(old.privateGroupId), 20_000);
  await join(ann, old);

  waitFiveSeconds();
  await meet(ann, newBob);
  const recent = await startChat(ann, newBob);
  expect(ann.core.groups.chatsOfTwo.findNewer(recordOf(ann, recent))).toBeUndefined();
});

test('nobody is led into a chat that they are leaving', async ({ ann, bob, relay }) => {
  await ann.enterCircle(relay.url);
  const [one, two] = [await startGroup(ann, [bob]), await startGroup(bob, [ann])];
  const { chatsOfTwo } = ann.core.groups;
  const [old, newer] = chatsOfTwo.findNewer(recordOf(ann, one)) ? [one, two] : [two, one];
  const { privateGroupId } = newer;
  expect(await wayTo(ann, bob, old)).toEqual([privateGroupId, privateGroupId]);
  relay.toRelay = () => undefined;
  ann.core.groups.leaveGroup(privateGroupId).catch(() => {});
  await vi.waitUntil(() => recordOf(ann, newer).isLeaving);
  expect(await wayTo(ann, bob, old)).toEqual([old.privateGroupId, undefined]);
});

test('two who begin a chat at once end up in the same one, without being asked', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const [one, two] = await Promise.all([startChat(ann, bob), startChat(bob, ann)]);
  for (const [person, chat] of [
    [ann, one],
    [bob, two],
  ] as const)
    await vi.waitFor(() => expect(recordOf(person, chat).isUnanswered).toBe(false), 20_000);
  await Promise.all([say(ann, one, 'How are you?'), say(bob, two, 'How are you?')]);
  await Promise.all([readsIn(bob, one, ['How are you?']), readsIn(ann, two, ['How are you?'])]);
  await vi.waitFor(async () => {
    for (const chat of [one, two])
      expect(await wayTo(ann, bob, chat)).toEqual(await wayTo(bob, ann, chat));
  }, 20_000);
  const [found] = await wayTo(ann, bob, one);
  const older = found === one.privateGroupId ? two : one;
  expect(await wayTo(ann, bob, older)).toEqual([found, found]);
});

test('an invitation that comes after the answer to one of the same moment asks nobody, either', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const one = await startChat(ann, bob);
  await join(bob, one);
  await vi.waitFor(() => expect(recordOf(ann, one).isUnanswered).toBe(false), 20_000);
  const two = await startChat(bob, ann);
  await vi.waitFor(() => expect(recordOf(bob, two).isUnanswered).toBe(false), 20_000);
});

test('an invitation that comes while the user makes one for the same friend asks nobody, either', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const one = await startChat(bob, ann);
  await vi.waitUntil(() => ann.core.groups.groups.has(one.privateGroupId), 20_000);
  await startChat(ann, bob);
  await vi.waitFor(() => expect(recordOf(bob, one).isUnanswered).toBe(false), 20_000);
});

test('whoever scans the code of somebody who has just invited them is led to that invitation', async ({
  ann,
  bob,
}) => {
  await meet(ann, bob);
  const chat = await startChat(bob, ann);
  await vi.waitUntil(() => ann.core.groups.groups.has(chat.privateGroupId), 20_000);
  waitFiveSeconds();
  await meet(ann, bob);
  const { chatsOfTwo } = ann.core.groups;
  const found = await chatsOfTwo.find(bob.signer.publicKey);
  expect(found?.privateGroupId).toBe(chat.privateGroupId);
  expect(await chatsOfTwo.hasNewPhone(recordOf(ann, chat))).toBe(false);
});

test('what a friend writes is read on that phone or laptop which wrote last', async ({
  ann,
  bob: phone,
  peers,
}) => {
  const laptop = await onNewPhone(phone);
  const [onPhone, onLaptop] = [await startGroup(ann, [phone]), await startGroup(ann, [laptop])];
  const texts = new Map([onPhone, onLaptop].map((chat) => [chat, [] as string[]]));
  const write = async (person: Person, chat: GroupDBISAR, text: string) => {
    await say(person, chat, text);
    texts.get(chat)?.push(text);
  };
  const expectWayTo = async (chat: GroupDBISAR) => {
    const { privateGroupId } = chat;
    const other = chat === onPhone ? onLaptop : onPhone;
    await vi.waitFor(async () => {
      expect(await wayTo(ann, phone, other)).toEqual([privateGroupId, privateGroupId]);
      expect(await wayTo(ann, phone, chat)).toEqual([privateGroupId, undefined]);
    });
  };

  for (const [i, device] of [phone, laptop, laptop, phone, laptop, phone].entries()) {
    const chat = device === phone ? onPhone : onLaptop;
    await write(device, chat, `question ${i}`);
    await expectWayTo(chat);
    await write(ann, chat, `answer ${i}`);
    await readsIn(device, chat, texts.get(chat) ?? []);
  }

  await ann.leaveCircle();
  for (const [device, chat] of [
    [laptop, onLaptop],
    [phone, onPhone],
    [laptop, onLaptop],
  ] as const) {
    waitFiveSeconds();
    await write(device, chat, 'Are you there?');
  }
  await ann.enterCircle(peers.relayUrl);
  await expectWayTo(onLaptop);
  await ann.enterCircle(peers.relayUrl);
  await expectWayTo(onLaptop);
  for (const chat of [onPhone, onLaptop]) await readsIn(ann, chat, texts.get(chat) ?? []);
});
