import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { sessionOfGroup } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { whyReadOnly } from './whyReadOnly.ts';

test('people write where they have joined, and to nobody whom they have blocked', async ({
  ann,
  bob,
  cid,
}) => {
  const why = ({ core }: typeof ann, group: Parameters<typeof sessionOfGroup>[0]) =>
    whyReadOnly(sessionOfGroup(group, core.account.currentPubKey), core);
  const two = await startGroup(ann, [bob]);
  expect(why(ann, two)).toBeUndefined();
  expect(why(cid, two)).toBe('notMember');
  await ann.core.account.blockList.addToBlockList(bob.signer.publicKey);
  expect(why(ann, two)).toBe('blocked');
  await ann.core.account.blockList.removeBlockList([bob.signer.publicKey]);
  expect(why(ann, two)).toBeUndefined();
  ann.core.circleConfig.saveConfig({ isKeptAfterLoss: true });
  expect(why(ann, two)).toBe('always');
  ann.core.circleConfig.saveConfig({ isKeptAfterLoss: false });
  await ann.core.groups.leaveGroup(two.privateGroupId, 'Bye');
  expect(why(ann, two)).toBe('notMember');
});
