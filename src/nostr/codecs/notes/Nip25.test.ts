import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { Nip25 } from './Nip25.ts';

test('a reaction belongs to the last event it names', () => {
  const tags = [
    ['e', 'root'],
    ['e', 'note'],
    ['k', '1'],
    ['emoji', 'cat', 'https://cat'],
    ['emoji', 'dog'],
  ];
  const event = Event.unsigned({ kind: 7, tags, content: ':cat:' }, 'ann');
  expect(Nip25.decode(event)).toMatchObject({
    id: event.id,
    pubkey: 'ann',
    createAt: event.createdAt,
    content: ':cat:',
    reactedId: 'note',
    reactedKind: '1',
    emoji: { shortcode: 'cat', url: 'https://cat' },
  });
});

test('a reaction may name nothing', () => {
  const reaction = Nip25.decode(Event.unsigned({ kind: 7, content: '+' }, 'ann'));
  expect(reaction).toMatchObject({ reactedId: '', reactedKind: undefined, emoji: undefined });
});

test('another event is no reaction', () => {
  expect(() => Nip25.decode(Event.unsigned({ kind: 1 }, 'ann'))).toThrow(
    '1 is not nip25 compatible',
  );
});
