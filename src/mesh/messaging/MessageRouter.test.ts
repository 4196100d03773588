import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { EncryptionService } from '../encryption/EncryptionService.ts';
import { BinaryProtocol, EVERYBODY, PacketType } from '../protocol/BinaryProtocol.ts';
import { createCompatiblePayload } from '../protocol/chatPayload.ts';
import { MessagePadding } from '../utils/MessagePadding.ts';
import { MessageRouter } from './MessageRouter.ts';

const head = { ttl: 7, senderID: '0000000b' };
let timestamp = Date.now();

let ann: EncryptionService;
let bob: EncryptionService;
let router: MessageRouter;
const heard: string[] = [];

beforeAll(async () => {
  ann = await EncryptionService.create();
  bob = await EncryptionService.create();
  await ann.addPeerPublicKey('0000000b', bob.bundle);
  await bob.addPeerPublicKey('0000000a', ann.bundle);
});

beforeEach(() => {
  heard.length = 0;
  router = new MessageRouter(ann, '0000000a', {
    isNear: (peerId) => peerId === '0000000b',
    onAnnounce: (_, name) => void heard.push(name),
    onKeyExchange: async (peerId) => void heard.push(`keys of ${peerId}`),
    onMessageReceived: ({ content }) => void heard.push(content),
  });
});

test('damaged packets of all kinds are dropped in silence, and whole ones are heard', async () => {
  const packets = [await toAll('to all'), await toAnn('to Ann'), keys(), compressed()];
  for (const packet of packets)
    for (let length = 0; length < packet.length; length++)
      await router.receive(packet.slice(0, length), '0000000b');
  expect(heard).toEqual([]);

  // The head is not signed. With another time in it a text comes again: whoever stores it looks at the time inside.
  for (const packet of [await toAll('to all'), await toAnn('to Ann')])
    for (let at = 0; at < packet.length; at++)
      await router.receive(packet.with(at, 0xff), String(at));
  expect(new Set(heard)).toEqual(new Set(['to all', 'to Ann']));

  heard.length = 0;
  for (const packet of [...packets, ...packets]) await router.receive(packet, '0000000b');
  expect(heard).toEqual(['to all', 'to Ann', 'keys of 0000000b', 'x'.repeat(100)]);
});

test.each([
  ['nobody has signed', {}],
  ['somebody else has signed', { signature: new Uint8Array(64).fill(1) }],
  ['this phone itself would have written', { senderID: '0000000a' }],
  ['somebody sends who would be stored as the chat of all', { senderID: 'Global\0\0' }],
  ['somebody sends who would be stored as somebody else', { senderID: '0000000B' }],
  ['has no hops left', { ttl: 0 }],
  ['is for another phone', { recipientID: '0000000c' }],
  ['is of no known kind', { type: 7 }],
])('what %s is not heard', async (_, change) => {
  await router.receive(packetOf(PacketType.chat, payloadOf('Hi', false), change), '0000000b');
  expect(heard).toEqual([]);
});

test('nobody out of reach can fill the memory with keys and names', async () => {
  const senderID = '0000000c';
  await router.receive(packetOf(PacketType.keyExchange, bob.bundle, { senderID }), '0000000b');
  await router.receive(packetOf(PacketType.announce, utf8ToBytes('Cid'), { senderID }), '0000000b');
  expect([heard, ann.bundleOf(senderID)]).toEqual([[], undefined]);
});

test('keys that are none leave the known ones as they are', async () => {
  await router.receive(packetOf(PacketType.keyExchange, utf8ToBytes('keys'), {}), '0000000b');
  await router.receive(packetOf(PacketType.keyExchange, new Uint8Array(96), {}), '0000000b');
  expect(heard).toEqual([]);
  expect(ann.bundleOf('0000000b')).toBe(bytesToHex(bob.bundle));
});

function packetOf(type: number, payload: Uint8Array, more: object): Uint8Array {
  timestamp++;
  const packet = { ...head, type, timestamp, recipientID: EVERYBODY, payload, ...more };
  return new Uint8Array(BinaryProtocol.encode(packet));
}

function payloadOf(content: string, isPrivate: boolean): Uint8Array<ArrayBuffer> {
  const names = { senderID: '0000000b', senderNickname: 'Bob' };
  return createCompatiblePayload({ ...names, timestamp, content, isPrivate });
}

async function toAll(content: string): Promise<Uint8Array> {
  const payload = payloadOf(content, false);
  return packetOf(PacketType.chat, payload, { signature: await bob.sign(payload) });
}

async function toAnn(content: string): Promise<Uint8Array> {
  const padded = MessagePadding.pad(payloadOf(content, true));
  const payload = await bob.encrypt(padded, '0000000a');
  const signature = await bob.sign(payload);
  return packetOf(PacketType.chat, payload, { signature, recipientID: '0000000a' });
}

function keys(): Uint8Array {
  return packetOf(PacketType.keyExchange, bob.bundle, {});
}

/** A name of a hundred equal letters, which begins with one and repeats it. */
function compressed(): Uint8Array {
  const area = [0, 100, 1, 'x'.charCodeAt(0), 99, 1, 0];
  const plain = packetOf(PacketType.announce, Uint8Array.from(area), { recipientID: undefined });
  const flags = plain.slice(11, 12).fill(4);
  return concatBytes(plain.slice(0, 11), flags, plain.slice(12));
}
