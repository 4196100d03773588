import { describe, expect, onTestFinished, vi } from 'vitest';
import { enterHosted, test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  join,
  keysOf,
  meet,
  nobody,
  readsIn,
  remove,
  say,
  sees,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';

const keyPackagesOf = ({ core }: Person) => core.groups.keyPackages;
const ownOf = (person: Person) => keyPackagesOf(person).createPermanentKeyPackage();

/** On everybody's clock. */
function waitFiveSeconds(): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  onTestFinished(() => void vi.useRealTimers());
}

async function startChat(ann: Person, bob: Person) {
  const [admin = ''] = keysOf([ann]);
  const chat = { name: 'Chat', members: keysOf([ann, bob]), admins: [admin] };
  return ann.core.groups.createMLSGroup(chat, nobody);
}

/** Returns a key package that `maker` can use, and that names somebody else as its owner. */
async function forgeKeyPackage({ core }: Person, owner: string): Promise<string> {
  const made = await core.circle.engine.createKeyPackageForEvent(owner, [], 'Sovna', 1000);
  return made.encoded_key_package;
}

describe('in a hosted circle', () => {
  test('everybody can be invited, also after a new key package', async ({ ann, bob, peers }) => {
    await enterHosted(peers, ann, bob);
    const published = () => peers.relay.events('family').filter(({ kind }) => kind === 10443);
    await expect.poll(published).toHaveLength(2);
    const old = await startChat(ann, bob);
    const made = await keyPackagesOf(bob).recreatePermanentKeyPackage();
    expect(published().map(({ id }) => id)).toContain(made.eventId);
    const recent = await startChat(ann, bob);

    for (const chat of [old, recent]) {
      if (!chat) throw new Error('There is no key package');
      await join(bob, chat);
      await areTogether(chat, ann, bob);
    }
  });
});

test('in a hosted circle a link with a forged key package leads nobody away from a friend', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  await enterHosted(peers, ann, bob);
  const { encodedKeyPackage } = await ownOf(bob);
  const published = () => peers.relay.events('family').map(({ content }) => content);
  await expect.poll(published).toContain(encodedKeyPackage);
  const [bobsKey = ''] = keysOf([bob]);
  const forged = await forgeKeyPackage(cid, bobsKey);
  await ann.core.groups.inviteLinks.handleOneTimeInviteLink(forged, [], bobsKey);
  const chat = await startChat(ann, bob);
  if (!chat) throw new Error('There is no key package');
  await join(bob, chat);
  await areTogether(chat, ann, bob);
});

test('without a key package there is no chat', async ({ ann, bob }) => {
  expect(await startChat(ann, bob)).toBeUndefined();
  expect(ann.core.groups.myGroups.size).toBe(0);
});

test('a friend can still be added to groups when the app ends just as their key package comes', async ({
  ann,
  bob,
  peers,
}) => {
  const [annsKey = '', bobsKey = ''] = keysOf([ann, bob]);
  const { encodedKeyPackage } = await ownOf(ann);
  await bob.core.groups.inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], annsKey);
  const chat = await startChat(bob, ann);
  if (!chat) throw new Error('There is no key package');
  await join(ann, chat);
  const { database } = ann.core.circle;
  const write = database.write.bind(database);
  // Nothing more is written of key packages once Bob's has been read.
  vi.spyOn(database, 'write').mockImplementation(async (...writes) => {
    if (writes.every(({ table }) => table !== 'KeyPackageDBISAR')) await write(...writes);
  });
  const record = ann.core.groups.getPrivateGroupNotifier(chat.privateGroupId);
  await expect.poll(() => record.value.otherPhone).not.toBe('');
  await ann.restartApp();
  await ann.enterCircle(peers.relayUrl);
  const reachable = () => keyPackagesOf(ann).store.getAllUsersWithLocalKeyPackages();
  await expect.poll(reachable).toContain(bobsKey);
});

test('nobody fills the memory of others with key packages', async ({ ann, bob }) => {
  await startGroup(ann, [bob]);
  const { publicKey } = bob.signer;
  const { groups } = ann.core;
  const send = async (relay: string) => {
    const { engine } = bob.core.circle;
    const made = await engine.createKeyPackageForEvent(publicKey, [relay], 'Sovna', 1000);
    const draft = { encodedKeyPackage: made.encoded_key_package, tags: made.tags };
    await groups.handleKeyPackageEvent(await Nip104.encodeKeyPackageEvent(draft, bob.signer));
    return made.encoded_key_package;
  };
  await expect(send('x'.repeat(10_000))).rejects.toThrow('too long');
  let last = '';
  for (let i = 0; i < 12; i++) last = await send('wss://relay.example');
  const known = await groups.keyPackages.store.getAvailableLocalKeyPackages(publicKey);
  expect(known.filter(({ eventId }) => eventId)).toHaveLength(10);
  expect(known.map(({ encodedKeyPackage }) => encodedKeyPackage)).toContain(last);
});

describe('a link', () => {
  test('whose key package invites somebody else, or nobody, is refused', async ({
    ann,
    bob,
    cid,
  }) => {
    const { encodedKeyPackage } = await ownOf(bob);
    const { inviteLinks, keyPackages } = ann.core.groups;
    const [bobsKey = '', cidsKey = ''] = keysOf([bob, cid]);
    const use = (text: string, pubkey: string) =>
      inviteLinks.handleOneTimeInviteLink(text, [], pubkey);
    await expect(use(encodedKeyPackage, cidsKey)).rejects.toThrow('invites somebody else');
    await expect(use(encodedKeyPackage.slice(0, -2), bobsKey)).rejects.toThrow();
    await expect(use('', bobsKey)).rejects.toThrow();
    expect(await keyPackages.store.getAllUsersWithLocalKeyPackages()).toEqual([]);
  });

  test('whose key package somebody else has made spoils one chat at most', async ({
    ann,
    bob,
    cid,
  }) => {
    const chat = await startGroup(bob, [ann]);
    const [annsKey = '', bobsKey = ''] = keysOf([ann, bob]);
    const { chatsOfTwo, inviteLinks, keyPackages } = ann.core.groups;
    const signed = async () => {
      const known = await keyPackages.store.getAvailableLocalKeyPackages(bobsKey);
      return known.filter(({ eventId }) => eventId);
    };
    await expect.poll(signed).toHaveLength(1);
    expect(await chatsOfTwo.find(bobsKey)).toMatchObject({ privateGroupId: chat.privateGroupId });

    const forged = await forgeKeyPackage(cid, bobsKey);
    await inviteLinks.handleOneTimeInviteLink(forged, [], bobsKey);
    const members = keysOf([bob, cid]);
    await meet(ann, cid);
    const trip = { name: 'Trip', members, admins: [annsKey] };
    const creating = ann.core.groups.createMLSGroup(trip, nobody);
    await expect(creating).rejects.toMatchObject({ name: 'NewPhoneError' });

    // Bob still has the phone that Ann knows.
    waitFiveSeconds();
    await say(bob, chat, 'Shall we go?');
    await readsIn(ann, chat, ['Shall we go?']);
    const group = await ann.core.groups.createMLSGroup(trip, nobody);
    if (!group) throw new Error('There is no key package');
    for (const person of [bob, cid]) await join(person, group);
    await areTogether(group, ann, bob, cid);

    expect(await chatsOfTwo.find(bobsKey)).toBeUndefined();
    expect(await startChat(ann, bob)).toMatchObject({ isUnanswered: true });
    expect(await chatsOfTwo.find(bobsKey)).toMatchObject({ privateGroupId: chat.privateGroupId });
    await inviteLinks.handleOneTimeInviteLink(forged, [], bobsKey);
    expect(await chatsOfTwo.find(bobsKey)).toMatchObject({ privateGroupId: chat.privateGroupId });
  });
});

describe('a member with a new phone who is removed from a group', () => {
  test('is added again once they have answered there', async ({ ann, bob, cid, peers }) => {
    await startGroup(ann, [bob]);
    const cidsChat = await startGroup(cid, [bob]);
    const group = await startGroup(ann, [bob, cid]);
    const newBob = await bob.onNewDevice();
    await newBob.enterCircle(peers.relayUrl);
    await remove(ann, group, bob);
    waitFiveSeconds();
    await meet(ann, newBob);
    await expect(add(ann, group, newBob)).rejects.toMatchObject({ name: 'NewPhoneError' });
    for (const person of [ann, cid]) await sees(person, group, [ann, cid]);

    const chat = await startChat(ann, newBob);
    if (!chat) throw new Error('There is no key package');
    await join(newBob, chat);
    await areTogether(chat, ann, newBob);
    await add(ann, group, newBob);
    await join(newBob, group);
    await areTogether(group, ann, cid, newBob);

    const { chatsOfTwo } = cid.core.groups;
    expect(await chatsOfTwo.hasNewPhone(cidsChat)).toBe(false);
    await startGroup(newBob, [ann, cid]);
    await expect.poll(() => chatsOfTwo.hasNewPhone(cidsChat), { timeout: 10_000 }).toBe(true);
    await newBob.leaveCircle();
  });

  test('is added again at once in a hosted circle', async ({ ann, bob, cid, peers }) => {
    const { invitationCode } = peers.tenants.create('family');
    for (const person of [ann, bob, cid]) await person.acceptInvitation(invitationCode);
    const group = await startGroup(ann, [bob, cid]);
    waitFiveSeconds();
    const newBob = await bob.onNewDevice();
    await newBob.acceptInvitation(invitationCode);
    const { encodedKeyPackage } = await ownOf(newBob);
    const published = () => peers.relay.events('family').map(({ content }) => content);
    await expect.poll(published).toContain(encodedKeyPackage);
    await remove(ann, group, bob);
    const [bobsKey = ''] = keysOf([bob]);
    const forged = await forgeKeyPackage(cid, bobsKey);
    await ann.core.groups.inviteLinks.handleOneTimeInviteLink(forged, [], bobsKey);
    await add(ann, group, newBob);
    await join(newBob, group);
    await areTogether(group, ann, cid, newBob);
    await newBob.leaveCircle();
  });
});
