import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { Nip2 } from './Nip2.ts';

test('whom somebody follows', () => {
  const tags = [
    ['p', 'bob'],
    ['t', 'cats'],
    ['p', 'cid', 'wss://relay', 'Cid'],
  ];
  expect(Nip2.decode(Event.unsigned({ kind: 3, tags }, 'ann'))).toEqual([
    { pubkey: 'bob', relay: '' },
    { pubkey: 'cid', relay: 'wss://relay' },
  ]);
});

test('another event is no list of contacts', () => {
  expect(() => Nip2.decode(Event.unsigned({ kind: 1 }, 'ann'))).toThrow('1 is not nip2 compatible');
});
