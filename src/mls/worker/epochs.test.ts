import { expect, test } from 'vitest';
import { type Epoch, lineOf, withoutOldest } from './epochs.ts';

/** Ann, Bob and Cid are the admins, in this order. All others are members. */
const ADMINS = ['Ann', 'Bob', 'Cid'];

const start: Epoch = { id: 'start', number: 0, startedAt: 0, adminKeys: ADMINS, departures: [] };

interface Commit {
  by: string;
  after: string;
  removes?: string[];
  date?: number;
}

function epochOf(id: string, { by, after, removes = [], date = 100 }: Commit): Epoch {
  const commit = {
    follows: after,
    committer: by,
    signatureKey: by,
    createdAt: date,
    removed: removes,
    hasAdded: false,
    hasRenamed: false,
    isInvitation: false,
  };
  return { id, number: 0, startedAt: date, adminKeys: ADMINS, departures: [], commit };
}

test.each<[string, string, Record<string, Commit>]>([
  [
    'the commit of the first admin counts, not the earliest one',
    'anns',
    {
      members: { by: 'Dan', after: 'start', date: 1 },
      bobs: { by: 'Bob', after: 'start', date: 2 },
      anns: { by: 'Ann', after: 'start', date: 3 },
    },
  ],
  [
    'a removed admin does not undo the removal with a commit for an earlier epoch',
    'cids removal',
    {
      cids: { by: 'Cid', after: 'start' },
      removal: { by: 'Ann', after: 'cids', removes: ['Bob'] },
      revenge: { by: 'Bob', after: 'start', removes: ['Ann'], date: 1 },
    },
  ],
  [
    'a removal of somebody else gives a commit no weight against its rival',
    'bobs',
    {
      cids: { by: 'Cid', after: 'start' },
      removal: { by: 'Ann', after: 'cids', removes: ['Dan'] },
      bobs: { by: 'Bob', after: 'start' },
    },
  ],
  [
    'an admin’s own commit counts more than one that the same admin has only defended',
    'anns',
    {
      bobs: { by: 'Bob', after: 'start' },
      cids: { by: 'Cid', after: 'start', date: 1 },
      removal: { by: 'Ann', after: 'cids', removes: ['Bob'] },
      anns: { by: 'Ann', after: 'start' },
    },
  ],
  [
    'of two commits by members, the one counts after which an admin went on',
    'dans addition',
    {
      dans: { by: 'Dan', after: 'start' },
      addition: { by: 'Ann', after: 'dans' },
      eves: { by: 'Eve', after: 'start', date: 1 },
    },
  ],
  [
    'of two commits by the same admin, the earlier one counts',
    'early',
    {
      late: { by: 'Bob', after: 'start', date: 2 },
      early: { by: 'Bob', after: 'start', date: 1 },
    },
  ],
])('%s', (_, expected, commits) => {
  const epochs = Object.entries(commits).map(([id, commit]) => epochOf(id, commit));
  const line = lineOf([start, ...epochs]).map(({ id }) => id);
  expect(line.join(' ')).toBe(`start ${expected}`);
});

test('a program that changes a group without end changes nothing for others', () => {
  let epochs: Epoch[] = [start];
  const isKnown = (id: string) => epochs.some((epoch) => epoch.id === id);
  const take = (id: string, commit: Commit) => {
    if (!isKnown(commit.after)) return; // nobody could open it
    epochs = withoutOldest([...epochs, epochOf(id, commit)]);
  };
  take('anns', { by: 'Ann', after: 'start' });
  for (let i = 1; i <= 100; i++) {
    take(`earlier ${i}`, { by: 'Bob', after: 'start', date: 1000 - i });
    take(`longer ${i}`, { by: 'Bob', after: i > 1 ? `longer ${i - 1}` : 'earlier 1' });
  }
  take('next', { by: 'Ann', after: 'anns' });
  expect(epochs.length).toBeLessThan(100);
  expect(lineOf(epochs).map(({ id }) => id)).toEqual(['start', 'anns', 'next']);
  expect(epochs.every(({ commit }) => !commit || isKnown(commit.follows))).toBe(true);
});
