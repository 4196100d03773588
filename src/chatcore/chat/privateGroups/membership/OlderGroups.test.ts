import { expect } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import { keysOf, linesIn, nobody, say } from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { put } from '../../../common/database/recordType.ts';
import { GroupDBISAR, newGroup } from '../GroupDBISAR.ts';

/** As it was stored before groups had keys. */
async function findOlderGroup(owner: Person, others: Person[], relayUrl: string) {
  const members = keysOf([owner, ...others]);
  const [ownerKey = ''] = members;
  const group = newGroup({ privateGroupId: 'older', name: 'Trip', members, owner: ownerKey });
  const { account, circle } = owner.core;
  await circle.database.write(put(GroupDBISAR, group));
  await account.syncMe({ groupsList: ['older'] });
  await owner.enterCircle(relayUrl);
  return group;
}

test('an older group sends copies, and is another one with other members', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const group = await findOlderGroup(ann, [bob], peers.relayUrl);
  expect(await say(ann, group, 'Hi')).toMatchObject({ status: true });
  expect(await linesIn(ann, group, 'text')).toEqual(['Hi']);
  expect(peers.relay.events().filter(({ kind }) => kind === 1059)).toHaveLength(2);

  const { groups } = ann.core;
  const larger = await groups.addMembersToPrivateGroup('older', keysOf([cid]), nobody);
  expect(larger).toMatchObject({ name: 'Trip', members: keysOf([ann, bob, cid]) });
  const same = await groups.removeMembersFromPrivateGroup(larger?.privateGroupId ?? '', []);
  expect(same?.privateGroupId).toBe(larger?.privateGroupId);
  expect([...groups.myGroups.keys()]).toEqual(['older', larger?.privateGroupId]);
});

test('only its owner ends an older group', async ({ ann, bob, peers }) => {
  await findOlderGroup(ann, [bob], peers.relayUrl);
  expect(await ann.core.groups.deleteAndLeave('older', 'Bye')).toMatchObject({ status: true });
  expect(ann.core.groups.groups.has('older')).toBe(false);
  await findOlderGroup(bob, [ann], peers.relayUrl);
  bob.core.groups.getPrivateGroupNotifier('older').value = newGroup({
    privateGroupId: 'older',
    members: keysOf([ann, bob]),
  });
  expect(await bob.core.groups.deleteAndLeave('older', 'Bye')).toMatchObject({
    status: false,
    message: 'Not the owner of group',
  });
});
