import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import { Nip101 } from './Nip101.ts';

test('an update names the new alias', async () => {
  const ann = await newSigner();
  const update = { aliasPubkey: 'alias', receiver: 'bob', sessionId: 'request' };
  const event = await Nip101.update(update, ann);
  expect(event.content).toBe('');
  expect(Nip101.getUpdate(event)).toEqual({
    sessionId: 'request',
    kind: 10104,
    createTime: event.createdAt,
    fromPubkey: ann.publicKey,
    fromAliasPubkey: 'alias',
    toPubkey: 'bob',
  });
});

const tags = [['p', 'bob', 'alias'], ['e', 'request'], ['p', 'cid'], ['e']];

test('the terms of a request, which begins a session of its own', () => {
  const content = '{"expiration":86400,"interval":3600,"r":"wss://relay"}';
  const event = Event.unsigned({ kind: 10100, tags, content }, 'ann');
  expect(Nip101.getRequest(event)).toMatchObject({
    sessionId: event.id,
    toPubkey: 'bob',
    fromAliasPubkey: 'alias',
    expiration: 86400,
    interval: 3600,
    relay: 'wss://relay',
  });
});

test.for([
  [10101, 'getAccept'],
  [10102, 'getReject'],
  [10103, 'getClose'],
] as const)('kind %i is read by %s only', ([kind, decode]) => {
  const event = Event.unsigned({ kind, tags, content: '{}' }, 'ann');
  expect(Nip101[decode](event)).toMatchObject({ kind, sessionId: 'request' });
  expect(() => Nip101.getRequest(event)).toThrow(`${kind} is not nip101 compatible`);
});

test.for(['no', '[]', '{"expiration":"soon"}', '{"interval":1.5}'])(
  'terms refused: %s',
  (content) => {
    expect(() => Nip101.decode(Event.unsigned({ kind: 10101, content }, 'ann'))).toThrow();
  },
);
