import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { Nip58 } from './Nip58.ts';

const badgesOf = (tags: string[][], kind = 30008) =>
  Nip58.getProfileBadges(Event.unsigned({ kind, tags }, 'ann'));

const d = ['d', 'profile_badges'];
const cook = ['a', '30009:bob:cook:gold'];
const host = ['a', '30009:cid:host'];

test('each award gives one badge, as it was named last', () => {
  const tags = [
    d,
    ...[cook, ['e', 'first']],
    ...[['e', 'out of place'], host],
    ...[host, ['e', 'second', 'wss://relay']],
    ...[host, ['e', 'first']],
    cook,
  ];
  expect(badgesOf(tags)).toEqual([
    { awardId: 'first', identifies: 'host', creator: 'cid' },
    { awardId: 'second', identifies: 'host', creator: 'cid', relay: 'wss://relay' },
  ]);
  expect(badgesOf([d, cook, ['e', 'first']])).toMatchObject([{ identifies: 'cook:gold' }]);
});

test.for<[string[][], number?]>([[[]], [[cook, ['e', 'first'], d]], [[d], 30009]])(
  '%j are no badges',
  ([tags, kind]) => {
    expect(() => badgesOf(tags, kind)).toThrow('is not nip58(Profile Badge) compatible');
  },
);

test.for([
  [
    [
      ['a', 'nonsense'],
      ['e', 'first'],
    ],
  ],
  [[cook, ['e']]],
])('%j is no badge', ([tags = []]) => {
  expect(() => badgesOf([d, ...tags])).toThrow();
});
