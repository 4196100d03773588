import { expect, test } from 'vitest';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { Event } from '../Event.ts';
import { NIP46Command, Nip46 } from './Nip46.ts';

const [client, signer] = [await newSigner(), await newSigner()];
const remotePubkey = signer.publicKey;
const relays = ['wss://a.example', 'wss://b.example'];
const query = relays.map((relay) => `relay=${relay}`).join('&');

test.for([
  [NIP46Command.getPublicKey(), 'get_public_key', []],
  [NIP46Command.nip44Encrypt('peer', 'text'), 'nip44_encrypt', ['peer', 'text']],
  [
    NIP46Command.connect(remotePubkey),
    'connect',
    [
      remotePubkey,
      null,
      expect.stringMatching(
        /^(sign_event:\d+, )+nip04_encrypt, nip04_decrypt, nip44_encrypt, nip44_decrypt$/,
      ),
    ],
  ],
] as const)('the signer reads %j', async ([command, method, params]) => {
  const event = await Nip46.encode({ id: '7', remotePubkey, command }, client);
  expect(event).toMatchObject({ kind: 24133, tags: [['p', remotePubkey]] });
  const text = await signer.decryptNip44(event.content, client.publicKey);
  expect(JSON.parse(text)).toEqual({ id: '7', method, params });
});

test('reads answers in both kinds of encryption', async () => {
  const answer = { id: '7', result: { a: 1 }, error: null };
  for (const cipher of ['encryptNip04', 'encryptNip44'] as const) {
    const content = await signer[cipher](JSON.stringify(answer), client.publicKey);
    const event = await Event.from({ kind: 24133, content }, signer);
    expect(await Nip46.decode(event, client)).toEqual({ id: '7', result: { a: 1 } });
  }
});

test.for(['"7"', '{"result":"ack"}', '{"id":"7","error":{}}', 'ack'])(
  '%s is no answer',
  async (text) => {
    const content = await signer.encryptNip44(text, client.publicKey);
    const event = await Event.from({ kind: 24133, content }, signer);
    await expect(Nip46.decode(event, client)).rejects.toThrow();
    await expect(Nip46.decode({ ...event, kind: 24134 }, client)).rejects.toThrow(
      '24134 is not nip46 compatible',
    );
  },
);

test.for([
  [`bunker://key?${query}&secret=s&name=x`, { relays, secret: 's' }],
  [`bunker://key?${encodeURIComponent(query)}`, { relays }],
  ['bunker://key?secret=a+b/c==&relay=wss://a?b=c', { relays: ['wss://a?b=c'], secret: 'a+b/c==' }],
  ['bunker://key?relay=wss%3A%2F%2Fa%3Fb%3Dc%26d', { relays: ['wss://a?b=c&d'] }],
  ['bunker://key', { relays: [] }],
] as const)('understands %s', ([uri, connection]) => {
  expect(Nip46.parseBunkerUri(uri)).toEqual({ remotePubkey: 'key', ...connection });
  expect(Nip46.parseNostrConnectUri(uri.replace('bunker', 'nostrconnect'))).toEqual({
    ...{ remotePubkey: '', clientPubkey: 'key' },
    ...connection,
  });
});

test.for([
  ['https://key', 'Invalid bunker URI format.'],
  ['bunker://', 'Missing remote signer pubkey.'],
  [`bunker://?${query}`, 'Missing remote signer pubkey.'],
  ['bunker://%E0%A4%A', 'URI malformed'],
] as const)('refuses %s', ([uri, error]) => {
  expect(() => Nip46.parseBunkerUri(uri)).toThrow(error);
});
