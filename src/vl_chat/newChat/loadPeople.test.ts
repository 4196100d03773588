import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { UserList } from '../../vl_common/search/UserList.ts';
import { loadPeople } from './loadPeople.ts';

test('the members of a hosted circle are listed by name, also those nobody has met yet', async ({
  ann,
  bob,
  peers,
}) => {
  const { invitationCode } = peers.tenants.create('family');
  for (const person of [ann, bob]) await person.acceptInvitation(invitationCode);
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
