import { makeZapReceipt, makeZapRequest } from 'nostr-tools/nip57';
import { finalizeEvent, generateSecretKey } from 'nostr-tools/pure';
import { expect, test } from 'vitest';
import { Event } from '../../Event.ts';
import { tasks } from '../../worker/tasks.ts';
import { Nip57 } from './Nip57.ts';

const BOB = 'b'.repeat(64);
const key = generateSecretKey();
const request = finalizeEvent(
  makeZapRequest({ pubkey: BOB, amount: 1000, comment: 'Thanks', relays: ['wss://relay'] }),
  key,
);

test('a receipt made by another client tells who has paid', async () => {
  const template = makeZapReceipt({
    zapRequest: JSON.stringify(request),
    preimage: 'proof',
    bolt11: 'lnbc1',
    paidAt: new Date(1_700_000_000_000),
  });
  const receipt = finalizeEvent(template, generateSecretKey());
  expect(await Nip57.getZapReceipt(Event.fromJson(receipt), tasks)).toEqual({
    paidAt: 1_700_000_000,
    zapper: receipt.pubkey,
    bolt11: 'lnbc1',
    preimage: 'proof',
    description: JSON.stringify(request),
    recipient: BOB,
    content: 'Thanks',
    sender: request.pubkey,
  });
});

const note = finalizeEvent({ ...request, kind: 1 }, key);
test.for([
  ['no JSON', 'Thanks'],
  ['a changed request', JSON.stringify({ ...request, content: 'I owe you more' })],
  ['a note that the sender wrote elsewhere', JSON.stringify(note)],
])('%s names no sender', async ([, description = '']) => {
  const event = Event.unsigned({ kind: 9735, tags: [['description', description]] }, 'service');
  const receipt = await Nip57.getZapReceipt(event, tasks);
  expect(receipt).toMatchObject({ content: '', sender: undefined });
});

test('a receipt may leave out everything', async () => {
  const event = Event.unsigned({ kind: 9735 }, 'service');
  expect(await Nip57.getZapReceipt(event, tasks)).toEqual({
    paidAt: event.createdAt,
    zapper: 'service',
    bolt11: '',
    preimage: '',
    description: '',
    recipient: '',
  });
});

test('another event is no receipt', async () => {
  const event = Event.unsigned({ kind: 9734 }, 'ann');
  await expect(Nip57.getZapReceipt(event, tasks)).rejects.toThrow('9734 is not nip57 compatible');
});
