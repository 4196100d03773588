import { expect, test } from 'vitest';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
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
  );
  expect(sections.map(({ letter, items }) => [letter, ...items.map(({ name }) => name)])).toEqual([
    ['A', 'Alice', 'alex'],
    ['B', 'bob'],
    ['C', '陈静'],
    ['O', '欧阳'],
    ['W', '王伟'],
    ['Z', 'Zoe', '赵敏'],
    ['#', '7even', 'Ömer', '🎉'],
  ]);
});

test.each([
  ['Alice', 'Ally', 'Alice(Ally)'],
  ['Alice', '', 'Alice'],
  ['', 'Ally', 'Ally'],
  [' ', '', expect.stringMatching(/^npub1.:/)],
])('%j with the private name %j', (name, nickName, shown) => {
  expect(listedName(user(name, nickName))).toEqual(shown);
});
