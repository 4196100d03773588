import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  haveSentKeys,
  join,
  keysOf,
  meet,
  nobody,
  readsIn,
  say,
  startChat,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { MEMBERS_KEY_PACKAGES } from '../../../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../../../nostr/Event.ts';
import { remove, update } from '../../../common/database/recordType.ts';
import { GroupDBISAR } from '../GroupDBISAR.ts';
import { KeyPackageDBISAR } from './KeyPackageDBISAR.ts';

const PATIENCE = 20_000;

/** The founder has a link of each of the others, and they have none of each other. */
async function foundGroup(founder: Person, others: Person[]): Promise<GroupDBISAR> {
  for (const other of others) await meet(founder, other);
  const group = await founder.core.groups.createMLSGroup(
    { name: 'Family', members: keysOf(others), admins: keysOf([founder]) },
    nobody,
  );
  if (!group) throw new Error('There is no key package');
  return group;
}

async function canWriteTo({ core }: Person, ...others: Person[]): Promise<void> {
  const reachable = () => core.groups.keyPackages.store.getAllUsersWithLocalKeyPackages();
  const all = expect.arrayContaining(keysOf(others));
  await vi.waitFor(async () => expect(await reachable()).toEqual(all), PATIENCE);
}

/** Waits until somebody has a key package that the other one has signed. */
async function hasSigned({ core }: Person, other: Person): Promise<void> {
  const { store } = core.groups.keyPackages;
  const known = () => store.getAvailableLocalKeyPackages(other.signer.publicKey);
  await vi.waitUntil(async () => (await known()).some(({ event }) => event), PATIENCE);
}

async function meetAlone(person: Person, other: Person): Promise<void> {
  await canWriteTo(person, other);
  const chat = await startChat(person, other);
  await join(other, chat);
  await areTogether(chat, person, other);
}

test('members of a group write to each other alone', async ({ ann, bob, cid }) => {
  const group = await foundGroup(ann, [bob, cid]);
  for (const person of [bob, cid]) await join(person, group);
  await canWriteTo(bob, cid);
  await meetAlone(cid, bob);
});

test('members of a group from an earlier version can write to each other, too', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const group = await foundGroup(ann, [bob, cid]);
  for (const person of [bob, cid]) await join(person, group);
  await haveSentKeys(group, ann, bob, cid);
  await canWriteTo(bob, cid);
  await canWriteTo(cid, bob);
  for (const person of [bob, cid])
    await person.core.circle.database.write(
      remove(KeyPackageDBISAR, 'WHERE isFromGroup'),
      update(GroupDBISAR, { hasSentKeyPackage: false }, ''),
    );
  for (const person of [bob, cid]) {
    await person.restartApp();
    await person.enterCircle(peers.relayUrl);
  }
  await canWriteTo(bob, cid);
  await canWriteTo(cid, bob);
});

test('a member can be written to who has not joined the group yet', async ({ ann, bob, cid }) => {
  await meet(ann, bob);
  await join(bob, await startChat(ann, bob));
  await hasSigned(ann, bob);
  const group = await foundGroup(ann, [bob, cid]);
  await join(cid, group);
  await meetAlone(cid, bob);
});

test('whoever is added writes to a member whose phone is off', async ({
  ann,
  bob,
  cid,
  dan,
  peers,
}) => {
  const group = await foundGroup(ann, [bob, cid]);
  for (const person of [bob, cid]) await join(person, group);
  for (const person of [bob, cid]) await hasSigned(ann, person);
  await bob.leaveCircle();
  await meet(ann, dan);
  await add(ann, group, dan);
  await join(dan, group);
  await canWriteTo(dan, bob, cid);
  await canWriteTo(cid, dan);
  const chat = await startChat(dan, bob);
  await bob.enterCircle(peers.relayUrl);
  await join(bob, chat);
  await areTogether(chat, dan, bob);
});

test.for([
  ['a group', 2],
  ['a chat of two', 1],
] as const)(
  'whoever joins %s after somebody else was added can be written to as well',
  async ([, count], { ann, bob, cid, dan }) => {
    const group = await foundGroup(ann, [bob, dan].slice(0, count));
    await meet(ann, cid);
    await add(ann, group, cid);
    await join(cid, group);
    await join(bob, group);
    await canWriteTo(cid, bob);
    await canWriteTo(bob, cid);
  },
);

test('another phone of a friend in a group ends no chat, and keeps nobody out of new groups', async ({
  ann,
  bob,
  cid,
  dan,
  peers,
}) => {
  await meet(ann, bob);
  const chat = await startChat(ann, bob);
  await join(bob, chat);
  await areTogether(chat, ann, bob);
  const laptop = await bob.onNewDevice();
  onTestFinished(() => laptop.leaveCircle());
  await laptop.enterCircle(peers.relayUrl);
  const group = await foundGroup(cid, [ann, laptop]);
  for (const person of [ann, laptop]) await join(person, group);

  const { chatsOfTwo, inviteLinks, keyPackages } = ann.core.groups;
  const [bobsKey = ''] = keysOf([bob]);
  const known = () => keyPackages.store.getAvailableLocalKeyPackages(bobsKey);
  await vi.waitFor(async () => expect(await known()).toHaveLength(2), PATIENCE);
  const chatNow = () => ann.core.groups.getPrivateGroupNotifier(chat.privateGroupId).value;
  expect(await chatsOfTwo.find(bobsKey)).toEqual(chatNow());
  expect(await chatsOfTwo.hasNewPhone(chatNow())).toBe(false);
  const trip = await foundGroup(ann, [dan, cid]);
  await add(ann, trip, bob);

  // A link of the laptop is a wish to write to Bob there.
  const { encodedKeyPackage } = await laptop.core.groups.keyPackages.createPermanentKeyPackage();
  await inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], bobsKey);
  expect(await chatsOfTwo.find(bobsKey)).toBeUndefined();
});

test('a friend with a new link keeps the chat of two when they join a group', async ({
  ann,
  bob,
  cid,
}) => {
  await meet(ann, bob);
  const chat = await startChat(ann, bob);
  await join(bob, chat);
  await areTogether(chat, ann, bob);
  const { encodedKeyPackage } = await bob.core.groups.keyPackages.recreatePermanentKeyPackage();
  const group = await foundGroup(cid, [ann, bob]);
  for (const person of [ann, bob]) await join(person, group);
  const { chatsOfTwo, keyPackages } = ann.core.groups;
  const [bobsKey = ''] = keysOf([bob]);
  const known = async () =>
    (await keyPackages.store.getAvailableLocalKeyPackages(bobsKey)).map(
      (record) => record.encodedKeyPackage,
    );
  await vi.waitFor(async () => expect(await known()).toContain(encodedKeyPackage), PATIENCE);
  expect(await chatsOfTwo.find(bobsKey)).toMatchObject({ privateGroupId: chat.privateGroupId });
});

test('somebody who was blocked when they joined can be written to later', async ({
  ann,
  bob,
  cid,
}) => {
  const group = await foundGroup(cid, [ann, bob]);
  await join(ann, group);
  const { blockList } = ann.core.account;
  await blockList.addToBlockList(bob.signer.publicKey);
  await join(bob, group);
  await canWriteTo(ann, bob);
});

test('nobody passes on a forged key package, or one of somebody who is not in the group', async ({
  ann,
  bob,
  cid,
  dan,
}) => {
  const group = await foundGroup(ann, [bob, cid]);
  await join(bob, group);
  const keyPackageOf = ({ core }: Person) => core.groups.keyPackages.getKeyPackageEventForGroup();
  const forged = await cid.core.circle.engine.createKeyPackageForEvent(
    cid.signer.publicKey,
    [],
    'Sovna',
    1000,
  );
  const genuine = await keyPackageOf(cid);
  const sent = [{ ...genuine, content: forged.encoded_key_package }, await keyPackageOf(dan)];
  const draft = { kind: MEMBERS_KEY_PACKAGES, content: JSON.stringify(sent.map(Event.toJson)) };
  const { chat } = ann.core.groups;
  await chat.sendMessageToMLSGroup(group, await Event.from(draft, ann.signer));
  await say(ann, group, 'Hello');
  await readsIn(bob, group, ['Hello']);
  const { store } = bob.core.groups.keyPackages;
  const reachable = await store.getAllUsersWithLocalKeyPackages();
  expect(reachable.toSorted()).toEqual(keysOf([ann, bob]).toSorted());
});
