import { describe, expect } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import { areTogether, join, keysOf, nobody } from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';

const keyPackagesOf = ({ core }: Person) => core.groups.keyPackages;
const ownOf = (person: Person) => keyPackagesOf(person).createPermanentKeyPackage();

async function startChat(ann: Person, bob: Person) {
  const [admin = ''] = keysOf([ann]);
  const chat = { name: 'Chat', members: keysOf([ann, bob]), admins: [admin] };
  return ann.core.groups.createMLSGroup(chat, nobody);
}

describe('in a hosted circle', () => {
  test('everybody can be invited, also after a new key package', async ({ ann, bob, peers }) => {
    const { invitationCode } = peers.tenants.create('family');
    for (const person of [ann, bob]) await person.acceptInvitation(invitationCode);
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

test('without a key package there is no chat', async ({ ann, bob }) => {
  expect(await startChat(ann, bob)).toBeUndefined();
  expect(ann.core.groups.myGroups.size).toBe(0);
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

  test('is taken for the next chat only, when there is something better', async ({ ann, bob }) => {
    const published = await keyPackagesOf(bob).getKeyPackageEventForGroup();
    const { encodedKeyPackage: linked } = await keyPackagesOf(bob).recreatePermanentKeyPackage();
    const { inviteLinks, keyPackages } = ann.core.groups;
    await keyPackages.handleKeyPackageEvent(published);
    const [pubkey = ''] = keysOf([bob]);
    const { keyPackageId } = await inviteLinks.handleOneTimeInviteLink(linked, [], pubkey);
    await inviteLinks.recordScannedKeyPackageId(pubkey, keyPackageId);
    const used = async () => {
      await startChat(ann, bob);
      const { lastSelectedKeyPackageId } = ann.core.account.getUserNotifier(pubkey).value;
      return lastSelectedKeyPackageId;
    };
    expect(await keyPackages.store.getAvailableLocalKeyPackages(pubkey)).toHaveLength(2);
    expect(await used()).toBeUndefined();
  });
});
