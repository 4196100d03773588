import { getEventHash } from 'nostr-tools/pure';
import { expect, test } from 'vitest';
import { newSigner } from '../../tests/support/newSigner.ts';
import { currentUnixTimestampSeconds } from './currentUnixTimestampSeconds.ts';
import { Event } from './Event.ts';
import { tasks } from './worker/tasks.ts';

const KEY = 'ab'.repeat(32);

test('other clients compute the same id', () => {
  const content = 'é/\u007f\u0001\b\t\n\f\r"\\\u2028\ud800';
  const event = Event.unsigned({ kind: 1, tags: [['t', content]], content }, KEY.toUpperCase());
  expect(event).toMatchObject({ pubkey: KEY, sig: '', id: getEventHash(Event.toJson(event)) });
  expect(currentUnixTimestampSeconds() - event.createdAt).toBeLessThan(2);
});

test.for([999_999_999, 10_000_000_000])('nothing was written at %i', async (createdAt) => {
  const event = await Event.from({ kind: 1, createdAt }, await newSigner());
  expect(await tasks.isValid(event)).toBe(false);
});

test('reads what others write loosely, and refuses what is no event', () => {
  const json = { id: '', pubkey: KEY.toUpperCase(), created_at: 1, kind: 1, tags: [], content: '' };
  const event = Event.fromJson({ ...json, tags: [[5, true, null]] });
  expect(event).toMatchObject({ pubkey: KEY, sig: '', tags: [['5', 'true', 'null']] });
  const hostile = [
    { id: 1 },
    { created_at: 1.5 },
    { created_at: Number.MIN_SAFE_INTEGER },
    { created_at: Number.MAX_SAFE_INTEGER },
    { kind: '1' },
    { tags: [[{ toString: 1 }]] },
    { content: undefined },
  ];
  for (const part of hostile) {
    const read = () => Event.fromJson({ ...json, ...part });
    expect(read).toThrow(expect.objectContaining({ name: 'Unreadable' }));
  }
});
