import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readOperator } from './readOperator.ts';

const written = JSON.parse(readFileSync('operator.json', 'utf8'));
const fileServer = { type: 'blossom', url: 'files.example' };
const webPages = { privacyPolicy: 'https://chat.example/privacy' };

test.each([
  [{ fileServer: undefined }, 'fileServer is missing. It'],
  [{ fileServer }, 'fileServer.url has to be an address that begins with https://.'],
  [{ fileServer: { ...fileServer, type: 'ftp' } }, 'fileServer.type has to be one of these'],
  [{ webOrigin: 'https://chat.example/' }, 'webOrigin has to be an address'],
  [{ webPages }, 'webPages.termsOfService is missing. It'],
  [
    { webPages: { ...webPages, termsOfService: 'https://chat.example/', contact: 'me' } },
    'webPages.contact has',
  ],
  [{ presetRelays: { home: 'https://relay.example' } }, 'presetRelays.home has to be the address'],
  [{ presetRelays: { Home: 'wss://relay.example' } }, 'presetRelays.Home has to be written in'],
  [{ unsupportedFileServers: ['https://a', 1] }, 'unsupportedFileServers[1] has to be an'],
  [{ iceServers: [{ urls: 'stun.example' }] }, 'iceServers[0].urls has to be the address'],
  [{ publisherKey: null }, 'publisherKey has to be a public key'],
  [{ webOrgin: 'https://chat.example' }, 'webOrgin is no member that the app knows.'],
])('%j stops the build', (change, sentence) => {
  expect(() => readOperator(JSON.stringify({ ...written, ...change }))).toThrow(sentence);
});

test('what is optional may be absent, and comes back as it was written', () => {
  const complete = {
    ...written,
    webOrigin: 'https://chat.example',
    pomfHost: 'pomf.example',
    unsupportedFileServers: ['https://files.example'],
    iceServers: [{ urls: 'turn:turn.example:3478', username: 'ann', credential: 'secret' }],
  };
  expect(readOperator(JSON.stringify(complete))).toEqual(complete);
});
