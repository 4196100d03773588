import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { newUser, type UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { newGroup } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { SmartGroupAvatar } from './SmartGroupAvatar.tsx';

const person = (name: string, i: number) => ({ ...newUser(String(i).repeat(64)), name });

test('a group shows its first nine members as they are now, and nobody of a group shown before', async () => {
  const answers = new Map<string, (members: UserDBISAR[]) => void>();
  const group$ = new ValueNotifier(newGroup({ privateGroupId: '', name: 'Weekend hike' }));
  const groups = {
    getPrivateGroupNotifier: () => group$,
    getAllGroupMembers: (id: string) =>
      new Promise<UserDBISAR[]>((resolve) => answers.set(id, resolve)),
  };
  const members = Array.from('ABCDEFGHIJ', person);
  const notifiers = new Map(members.map((user) => [user.pubKey, new ValueNotifier(user)]));
  const account = {
    getUserNotifier: (key: string) => notifiers.get(key) ?? new ValueNotifier(newUser(key)),
  };
  const core = { account, groups };
  const avatar = (id: string) => <SmartGroupAvatar size="40px" groupId={id} core={core} />;
  const { draw } = await showWidget(avatar('first'));
  await expect.element(page.getByText('WH')).toBeVisible();

  draw(avatar('second'));
  answers.get('second')?.(members);
  await expect.element(page.getByText('I')).toBeVisible();
  expect(page.getByText('J').query()).toBeNull();
  account.getUserNotifier('0'.repeat(64)).value = person('Xenia', 0);
  await expect.element(page.getByText('X')).toBeVisible();

  answers.get('first')?.([person('Zoe', 1)]);
  await Promise.resolve();
  draw(avatar('second'));
  await expect.element(page.getByText('I')).toBeVisible();
});
