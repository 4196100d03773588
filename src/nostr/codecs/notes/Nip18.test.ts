import { finishRepostEvent } from 'nostr-tools/nip18';
import { finalizeEvent, generateSecretKey } from 'nostr-tools/pure';
import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { tasks } from '../../worker/tasks.ts';
import { Nip18 } from './Nip18.ts';

const key = generateSecretKey();
const sign = (kind: number) =>
  finalizeEvent({ kind, created_at: 1_700_000_000, tags: [], content: 'Hi' }, key);
const note = sign(1);

test('a repost made by another client carries the note', async () => {
  const repost = finishRepostEvent({ created_at: 1_700_000_001 }, note, 'wss://relay', key);
  expect(await Nip18.decodeReposts(Event.fromJson(repost), tasks)).toMatchObject({
    eventId: repost.id,
    pubkey: repost.pubkey,
    createAt: 1_700_000_001,
    repostId: note.id,
    repostNote: { noteId: note.id, content: 'Hi' },
    thread: { root: { eventId: note.id } },
  });
});

test.for([
  ['nothing', ''],
  ['no event', '{"id":"a"}'],
  ['words put into the mouth of the author', JSON.stringify({ ...note, content: 'I lied' })],
  ['something else than a note', JSON.stringify(sign(7))],
])('a repost with %s only names the note', async ([, content]) => {
  const tags = [
    ['e', 'first'],
    ['e', 'last'],
  ];
  const repost = await Nip18.decodeReposts(
    Event.unsigned({ kind: 6, tags, content }, 'ann'),
    tasks,
  );
  expect(repost).toMatchObject({ repostId: 'last', repostNote: undefined, content });
});

test('the last note quoted counts', () => {
  const tags = [
    ['q', 'first'],
    ['t', 'cats'],
    ['q', 'last'],
  ];
  const event = Event.unsigned({ kind: 1, tags, content: 'Look' }, 'ann');
  expect(Nip18.hasQTag(event)).toBe(true);
  expect(Nip18.decodeQuoteReposts(event)).toMatchObject({
    eventId: event.id,
    content: 'Look',
    quoteRepostId: 'last',
    hashTags: ['cats'],
  });
});

test('other events are refused', async () => {
  const reaction = Event.unsigned({ kind: 7 }, 'ann');
  await expect(Nip18.decodeReposts(reaction, tasks)).rejects.toThrow('7 is not nip18 compatible');
  expect(() => Nip18.decodeQuoteReposts(reaction)).toThrow('7 is not nip18 compatible');
});
