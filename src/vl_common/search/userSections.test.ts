import { expect, test } from 'vitest';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import type { LocaleType } from '../../vl_localizable/localeTags.ts';
import { listedName, userSections } from './userSections.ts';

const user = (name: string, nickName = '') => ({ ...newUser('a'.repeat(64)), name, nickName });

test('people stand under their first letter, capitals first, and the rest comes last', () => {
  const users = [
    '7even',
    'bob',
    'alex',
    'Alice',
    '🎉',
    'Ömer',
    'Zoe',
    '王伟',
    '赵敏',
    '陈静',
    '欧阳',
  ];
  const sections = userSections(
    users.map((name) => user(name)),
    (one) => one,
    'en',
  );
  expect(sections.map(({ letter, items }) => [letter, ...items.map(({ name }) => name)])).toEqual([
    ['A', 'Alice', 'alex'],
    ['B', 'bob'],
    ['C', '陈静'],
    ['O', 'Ömer', '欧阳'],
    ['W', '王伟'],
    ['Z', 'Zoe', '赵敏'],
    ['#', '7even', '🎉'],
  ]);
});

test.each<[LocaleType, string, string]>([
  ['ru', 'Яна Ёлка Егор Ben', 'Е Я B'],
  ['el', 'Ωρίων Άννα Αλέξης', 'Α Ω'],
  ['ar', 'نور أحمد إيمان', 'ا ن'],
  ['ko', '하늘 김민준 까치', 'ㄱ ㅎ'],
  ['de', 'Zoe Änne Anna', 'A Z'],
  ['sv', 'Zoe Åsa Anna Örjan', 'A Z Å Ö'],
  ['ja', '田中 さくら', 'さ #'],
])('a phone book in %s: %s', (locale, names, letters) => {
  const people = names.split(' ').map((name) => user(name));
  const sections = userSections(people, (one) => one, locale);
  expect(sections.map(({ letter }) => letter).join(' ')).toBe(letters);
});

test.each([
  ['Alice', 'Ally', 'Alice(Ally)'],
  ['Alice', '', 'Alice'],
  ['', 'Ally', 'Ally'],
  [' ', '', expect.stringMatching(/^npub1.:/)],
])('%j with the private name %j', (name, nickName, shown) => {
  expect(listedName(user(name, nickName))).toEqual(shown);
});
