import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import { Nip100 } from './Nip100.ts';

const ann = await newSigner();

test.for([
  ['offer', 'offer'],
  ['answer', 'answer'],
  ['candidate', 'candidate'],
  ['close', 'disconnect'],
] as const)('%s', async ([encode, type]) => {
  const signal = { receiver: 'bob', content: 'sdp', offerId: 'call' };
  const event = await Nip100[encode]({ ...signal, groupId: 'chat' }, ann);
  expect(event).toMatchObject({
    kind: 25050,
    tags: [
      ['type', type],
      ['p', 'bob'],
      ['e', 'call'],
      ['h', 'chat'],
    ],
  });
  expect(Nip100.decode(event, 'bob')).toEqual({ ...signal, sender: ann.publicKey, state: type });
});

test('a signal that names no call begins one', () => {
  const tags = [
    ['type', 'offer'],
    ['p', 'bob'],
  ];
  const event = Event.unsigned({ kind: 25050, tags }, 'ann');
  expect(Nip100.decode(event, 'bob').offerId).toBe(event.id);
});

test.for([
  [25051, 'offer', 'bob', '25051 is not nip100 compatible'],
  [25050, 'offer', 'cid', '25050 is not valid p2p calling event'],
  [25050, 'Offer', 'bob', 'not valid type'],
  [25050, 'toString', 'bob', 'not valid type'],
] as const)('kind %i, type "%s", for %s: refused', ([kind, type, receiver, reason]) => {
  const tags = [
    ['type', type],
    ['p', receiver],
  ];
  expect(() => Nip100.decode(Event.unsigned({ kind, tags }, 'ann'), 'bob')).toThrow(reason);
});
