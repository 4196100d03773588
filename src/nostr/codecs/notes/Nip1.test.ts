import { expect, test } from 'vitest';
import { Event, type EventDraft } from '../../Event.ts';
import { Nip1 } from './Nip1.ts';

test.for([1, 11, 12])('a note of kind %i', (kind) => {
  const tags = [
    ['t', 'cats'],
    ['q', 'first quote'],
    ['q', 'second quote'],
    ['t', 'dogs'],
    ['h', 'garden'],
    ['h', 'kitchen'],
  ];
  const event = Event.unsigned({ kind, tags, content: 'Hello' }, 'ann');
  expect(Nip1.decodeNote(event)).toMatchObject({
    noteId: event.id,
    pubkey: 'ann',
    createdAt: event.createdAt,
    content: 'Hello',
    hashTags: ['cats', 'dogs'],
    quoteRepostId: 'first quote',
    groupId: 'garden',
  });
});

test.for<[EventDraft, string]>([
  [{ kind: 6 }, '6 is not nip1 compatible'],
  [{ kind: 1, tags: [['t']] }, 'The tag "t" has no value'],
  [{ kind: 1, tags: [['e']] }, 'The tag "e" has no value'],
])('%j is no note', ([draft, reason]) => {
  expect(() => Nip1.decodeNote(Event.unsigned(draft, 'ann'))).toThrow(reason);
});

test('each custom emoji has one picture, the last', () => {
  const tags = [
    ['emoji', 'cat', 'https://old'],
    ['emoji', '__proto__', 'https://proto'],
    ['emoji', 'dog'],
    ['emoji', 'cat', 'https://new'],
  ];
  expect(Nip1.emojiTags(tags)).toEqual(
    new Map([
      ['cat', 'https://new'],
      ['__proto__', 'https://proto'],
    ]),
  );
});
