import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { sessionOfGroup } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { canWrite } from './canWrite.ts';

test('people write where they have joined, and to nobody whom they have blocked', async ({
  ann,
  bob,
  cid,
}) => {
  const can = ({ core }: typeof ann, group: Parameters<typeof sessionOfGroup>[0]) =>
    canWrite(sessionOfGroup(group, core.account.currentPubKey), core);
  const two = await startGroup(ann, [bob]);
  expect(can(ann, two)).toBe(true);
  expect(can(cid, two)).toBe(false);
  await ann.core.account.blockList.addToBlockList(bob.signer.publicKey);
  expect(can(ann, two)).toBe(false);
  await ann.core.account.blockList.removeBlockList([bob.signer.publicKey]);
  expect(can(ann, two)).toBe(true);
  await ann.core.groups.leaveGroup(two.privateGroupId, 'Bye');
  expect(can(ann, two)).toBe(false);
});
