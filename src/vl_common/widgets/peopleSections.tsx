import type { ReactNode } from 'react';
import type { LocaleType } from '../../vl_localizable/localeTags.ts';
import type { CustomItemModel } from '../component/list/ListViewItem.ts';
import { SteadyRow } from '../component/list/SteadyRow.tsx';
import type { User } from '../search/UserList.ts';
import { userSections } from '../search/userSections.ts';

interface PeopleSection {
  header: string;
  items: CustomItemModel[];
}

/** Returns the sections of a list with people, one for each letter, as in a phone book. */
export function peopleSections(
  users: readonly User[],
  rowOf: (user: User) => ReactNode,
  locale: LocaleType,
): PeopleSection[] {
  let place = 0;
  return userSections(users, ({ value }) => value, locale).map(({ letter, items }) => {
    const first = place + 1; // after the header
    place = first + items.length;
    return { header: letter, items: peopleRows(items, rowOf, first) };
  });
}

/** Names may load late and move the rows: `SteadyRow` prevents that a tap then chooses the wrong person. */
export function peopleRows(
  users: readonly User[],
  rowOf: (user: User) => ReactNode,
  first = 0,
): CustomItemModel[] {
  return users.map((user, i) => ({
    kind: 'custom',
    customWidget: (
      <SteadyRow key={user.value.pubKey} place={first + i}>
        {rowOf(user)}
      </SteadyRow>
    ),
  }));
}
