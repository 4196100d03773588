import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { Nip65 } from './Nip65.ts';

test('where somebody reads and writes', () => {
  const tags = [
    ['r', 'wss://both'],
    ['p', 'bob'],
    ['r', 'wss://out', 'write'],
  ];
  expect(Nip65.decode(Event.unsigned({ kind: 10002, tags }, 'ann'))).toEqual([
    { url: 'wss://both' },
    { url: 'wss://out', marker: 'write' },
  ]);
});

test('another event is no list of relays', () => {
  const event = Event.unsigned({ kind: 3 }, 'ann');
  expect(() => Nip65.decode(event)).toThrow('3 is not nip65 compatible');
});
