import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnSectionListView } from '../component/list/KnSectionListView.tsx';
import type { User } from '../search/UserList.ts';
import { peopleSections } from './peopleSections.tsx';
import { UserRow } from './UserRow.tsx';

test('a tap on somebody chooses nobody else whom a late name brings to their place', async () => {
  const [ada, ben, cem] = ['Ada', 'Ben', 'Cem'].map(
    (name, i) => new ValueNotifier({ ...newUser(String(i).repeat(64)), name }),
  );
  if (!ada || !ben || !cem) throw new Error('Somebody is missing');
  const choose = vi.fn();
  const list = (...users: (typeof ada)[]) => {
    const row = (user: User) => <UserRow user={user} onTap={() => choose(user.value.name)} />;
    const sections = peopleSections(users, row, 'en');
    return <KnSectionListView items={sections} />;
  };
  const { draw } = await showWidget(list(ben, cem));
  const bensRow = page.getByRole('button', { name: 'Ben' }).element() as HTMLElement;
  const { x, y } = bensRow.getBoundingClientRect();
  const underFinger = () => document.elementFromPoint(x + 20, y + 20)?.closest('button');
  await expect.poll(underFinger).toBe(bensRow);

  draw(list(ada, ben, cem));
  bensRow.click(); // as by a finger that was on the row before it moved
  expect(underFinger()).toBeFalsy();
  expect(choose).not.toHaveBeenCalledWith('Ada');
  await expect.poll(() => underFinger()?.textContent).toContain('Ada');
  underFinger()?.click();
  expect(choose).toHaveBeenLastCalledWith('Ada');
});
