import { expect, onTestFinished, vi } from 'vitest';
import { localOperator } from '../../../../../dev/localOperator.ts';
import type { Peers } from '../../../../../dev/startPeers.ts';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  areTogether,
  join,
  keysOf,
  meet,
  nobody,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import { Person } from '../../../../../tests/clients/Person.ts';
import { generate64RandomHexChars } from '../../../../nostr/Keychain.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';

async function startChat({ core, signer }: Person, other: Person): Promise<GroupDBISAR> {
  const chat = { name: 'Chat', members: keysOf([other]), admins: [signer.publicKey] };
  const made = await core.groups.createMLSGroup(chat, nobody);
  if (!made) throw new Error('There is no key package');
  return made;
}

/** On a phone of their own. */
async function enter(peers: Peers, privateKey: string): Promise<Person> {
  const person = await Person.signUp(localOperator(peers), privateKey);
  await person.enterCircle(peers.relayUrl);
  return person;
}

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

test('somebody with a new phone is found in a new chat, to which the old one leads', async ({
  ann,
  peers,
}) => {
  const key = generate64RandomHexChars();
  const [bob, newBob] = [await enter(peers, key), await enter(peers, key)];
  const old = await startGroup(ann, [bob]);
  await areTogether(old, ann, bob);
  await bob.leaveCircle();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  onTestFinished(() => void vi.useRealTimers());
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
  await newBob.leaveCircle();
});

test('two who begin a chat at once end up in the same one', async ({ ann, bob }) => {
  await meet(ann, bob);
  const [one, two] = await Promise.all([startChat(ann, bob), startChat(bob, ann)]);
  await Promise.all([join(bob, one), join(ann, two)]);
  for (const [person, chat] of [
    [ann, one],
    [bob, two],
  ] as const)
    await vi.waitFor(() => expect(recordOf(person, chat).isUnanswered).toBe(false), 20_000);
  for (const chat of [one, two])
    expect(await wayTo(ann, bob, chat)).toEqual(await wayTo(bob, ann, chat));
  const [found] = await wayTo(ann, bob, one);
  const older = found === one.privateGroupId ? two : one;
  expect(await wayTo(ann, bob, older)).toEqual([found, found]);
});
