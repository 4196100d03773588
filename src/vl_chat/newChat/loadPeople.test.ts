import { expect, vi } from 'vitest';
import { enterHosted, test } from '../../../tests/clients/clients.ts';
import { keysOf, meet } from '../../../tests/clients/groups.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { UserList } from '../../vl_common/search/UserList.ts';
import { loadPeople } from './loadPeople.ts';

test('the members of a hosted circle are listed by name, also those nobody has met yet', async ({
  ann,
  bob,
  peers,
}) => {
  await enterHosted(peers, ann, bob);
  await ann.core.account.profile.updateProfile({ name: 'Ann' });
  const list = new UserList(bob.core);
  let names: string[] = [];
  list.users.subscribe(() => {
    names = list.users.value.map(({ value }) => value.name);
  });
  await loadPeople(list, bob.core);
  await expect.poll(() => names).toContain('Ann');
  list.dispose();
});

test('the names of a hosted circle’s members are known before anybody opens the list', async ({
  ann,
  bob,
  peers,
}) => {
  const { invitationCode } = peers.tenants.create('family');
  await ann.acceptInvitation(invitationCode);
  await ann.core.account.profile.updateProfile({ name: 'Ann' });
  await bob.acceptInvitation(invitationCode);
  const known = () => [...bob.core.account.userCache.values()].map(({ value }) => value.name);
  await expect.poll(known).toContain('Ann');
});

test('somebody new gets their name in the list as soon as they have published it', async ({
  ann,
  bob,
  peers,
}) => {
  await enterHosted(peers, ann, bob);
  const [bobsKey = ''] = keysOf([bob]);
  const { account, circle } = ann.core;
  const asking = vi.spyOn(circle.connect, 'addSubscription');
  const list = new UserList(ann.core);
  await loadPeople(list, ann.core, keysOf([ann]));
  const isAsked = () =>
    asking.mock.calls.some(([filters]) =>
      filters.some(({ authors }) => authors?.includes(bobsKey)),
    );
  await vi.waitUntil(isAsked);
  await account.profile.reloadProfileFromRelay(bobsKey); // the relay answers in turn
  expect(list.users.value.map(({ value }) => value.name)).toEqual([expect.stringMatching('npub1')]);

  await bob.core.account.profile.updateProfile({ name: 'Bob' });
  await expect.poll(() => list.users.value.map(({ value }) => value.name)).toEqual(['Bob']);
  list.dispose();
});

test('whoever has joined a hosted circle since the last time is there without a network, too', async ({
  ann,
  bob,
  peers,
}) => {
  const { invitationCode } = peers.tenants.create('family');
  await ann.acceptInvitation(invitationCode);
  await expect.poll(() => ann.core.tenant.info.value?.members).toHaveLength(1);
  await bob.acceptInvitation(invitationCode);
  const list = new UserList(ann.core);
  await loadPeople(list, ann.core);
  await expect.poll(() => ann.core.tenant.info.value?.members).toHaveLength(2);

  vi.spyOn(ann.core.circleMembers, 'listMembers').mockRejectedValue(new Error('No network'));
  await expect(loadPeople(list, ann.core, keysOf([ann]))).rejects.toThrow('No network');
  expect(list.users.value.map(({ value }) => value.pubKey)).toEqual(keysOf([bob]));
  list.dispose();
});

test('whoever gives their key while the list is open comes into it, and those found by a search stay', async ({
  ann,
  bob,
}) => {
  const list = new UserList(ann.core);
  await loadPeople(list, ann.core, keysOf([ann]));
  const listed = () => list.users.value.map(({ value }) => value.pubKey);
  expect(listed()).toEqual([]);
  const stranger = '5'.repeat(64);
  await list.searchImmediate(Nip19.encodePubkey(stranger));
  await expect.poll(listed).toEqual([stranger]);

  await meet(ann, bob);
  await expect.poll(listed).toEqual([...keysOf([bob]), stranger]);
  list.dispose();
});
