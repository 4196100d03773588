import { expect } from 'vitest';
import { extendedTest, test } from '../../../../../tests/clients/clients.ts';
import {
  keysOf,
  linesIn,
  nobody,
  noticesIn,
  say,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { Nip51 } from '../../../../nostr/codecs/lists/Nip51.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { put } from '../../../common/database/recordType.ts';
import { fetchEvents } from '../../../common/network/askRelays.ts';
import { GroupDBISAR, newGroup } from '../GroupDBISAR.ts';

/** As it was stored before groups had keys. */
async function findOlderGroup(
  owner: Person,
  others: Person[],
  relayUrl: string,
  groupsList = ['older'],
) {
  const members = keysOf([owner, ...others]);
  const [ownerKey = ''] = members;
  const group = newGroup({ privateGroupId: 'older', name: 'Trip', members, owner: ownerKey });
  const { account, circle } = owner.core;
  await circle.database.write(put(GroupDBISAR, group));
  await account.syncMe({ groupsList });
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

extendedTest('the others read in their own language who has left', async ({ ann, bob, peers }) => {
  await findOlderGroup(ann, [bob], peers.relayUrl);
  const group = await findOlderGroup(bob, [ann], peers.relayUrl);
  await ann.core.groups.leaveGroup('older', 'Ann left the group');
  await eventually(async () =>
    expect(await noticesIn(bob, group)).toEqual([{ kind: 'left', people: keysOf([ann]) }]),
  );
  expect(await noticesIn(ann, group)).toEqual([]);
});

test('a list of groups from elsewhere ends no chat, and begins only what is known here', async ({
  ann,
  bob,
  peers,
}) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  await findOlderGroup(ann, [bob], peers.relayUrl, [privateGroupId]);
  const { account, circle } = ann.core;
  expect(account.me.groupsList).toEqual([privateGroupId]);
  const list = { publicIds: ['unknown', 'older'], privateIds: [] };
  const event = await Nip51.createCategorizedBookmarks(list, circle.signer);
  await account.profile.handleEvent(event);
  expect(account.me.groupsList).toEqual([privateGroupId, 'older']);
});

test('the published list keeps the groups that only other apps have', async ({
  ann,
  bob,
  peers,
}) => {
  await findOlderGroup(ann, [bob], peers.relayUrl);
  const { circle, groups } = ann.core;
  const ahead = currentUnixTimestampSeconds() + 600;
  const list = { publicIds: [], privateIds: ['theirs', 'older'], createdAt: ahead };
  const theirs = await Nip51.createCategorizedBookmarks(list, circle.signer);
  await circle.connect.waitForRelayConnection({ relay: circle.relay });
  await circle.connect.sendEvent(theirs);
  expect(await groups.leaveGroup('older', 'Bye')).toMatchObject({ status: true });
  await eventually(async () => {
    const lists = await fetchEvents(circle.connect, { kinds: [30003] });
    const published = await Promise.all(lists.map((event) => Nip51.getLists(event, circle.signer)));
    expect(published).toMatchObject([{ bookmarks: ['theirs'] }]);
  });
});
