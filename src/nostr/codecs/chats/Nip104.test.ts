import { describe, expect, test } from 'vitest';
import { Event, type EventDraft } from '../../Event.ts';
import { KeyPackageEvent, Nip104 } from './Nip104.ts';

const ANN = 'a'.repeat(64);
const event = (draft: EventDraft) => Event.unsigned({ createdAt: 1_700_000_000, ...draft }, ANN);

test.for([443, 10443])('a key package of kind %i', (kind) => {
  const received = event({
    kind,
    content: 'cGFja2FnZQ==',
    tags: [
      ['mls_protocol_version', '1.0'],
      ['mls_ciphersuite', '0x0001'],
      ['mls_extensions', '0x0001', '0xf2ee'],
      ['relays', 'wss://old'],
      ['relays', 'wss://a', 'wss://b'],
      ['client', 'Sovna'],
    ],
  });
  const keyPackage = Nip104.decodeKeyPackageEvent(received);
  expect(JSON.stringify(KeyPackageEvent.toJson(keyPackage))).toBe(
    `{"pubkey":"${ANN}","createTime":1700000000,"mls_protocol_version":"1.0","ciphersuite":"0x0001",` +
      '"extensions":["0x0001","0xf2ee"],"relays":["wss://a","wss://b"],"client":"Sovna",' +
      `"encoded_key_package":"cGFja2FnZQ==","eventId":"${received.id}"}`,
  );
});

test('a key package may leave out everything but itself', () => {
  expect(Nip104.decodeKeyPackageEvent(event({ kind: 443 }))).toMatchObject({
    mlsProtocolVersion: '',
    ciphersuite: '',
    extensions: [],
    relays: [],
    client: '',
  });
});

test('a welcome goes out unsigned, as hexadecimal', () => {
  const welcome = Nip104.encodeWelcomeEvent(
    { welcome: new Uint8Array([0, 171, 255]), relays: ['wss://a', 'wss://b'] },
    { publicKey: ANN },
  );
  expect(welcome).toMatchObject({
    kind: 444,
    content: '00abff',
    tags: [['relays', 'wss://a', 'wss://b']],
    sig: '',
  });
  expect(welcome.id).toBe(Event.processEventId(welcome));
  expect(Nip104.decodeWelcomeEvent(welcome)).toEqual({
    pubkey: ANN,
    createTime: welcome.createdAt,
  });
});

test('a group message belongs to the last group it names', () => {
  const tags = [
    ['h', 'first'],
    ['h', 'second'],
  ];
  expect(Nip104.decodeGroupEvent(event({ kind: 445, tags, content: 'secret' }))).toEqual({
    pubkey: ANN,
    createTime: 1_700_000_000,
    groupId: 'second',
    content: 'secret',
  });
});

describe('refused', () => {
  test.for<[keyof typeof Nip104 & `decode${string}`, EventDraft, string]>([
    ['decodeKeyPackageEvent', { kind: 444 }, '444 is not nip104 compatible'],
    ['decodeWelcomeEvent', { kind: 443 }, '443 is not nip104 compatible'],
    ['decodeGroupEvent', { kind: 1 }, '1 is not nip104 compatible'],
    ['decodeKeyPackageEvent', { kind: 443, tags: [['client']] }, 'client'],
    ['decodeWelcomeEvent', { kind: 444, content: '00' }, 'relays'],
    ['decodeWelcomeEvent', { kind: 444, content: '0', tags: [['relays']] }, 'hexadecimal'],
    ['decodeWelcomeEvent', { kind: 444, content: '0g', tags: [['relays']] }, 'hexadecimal'],
    ['decodeGroupEvent', { kind: 445 }, 'groupId'],
    ['decodeGroupEvent', { kind: 445, tags: [['h']] }, '"h"'],
  ])('%s of %j', ([decode, draft, reason]) => {
    expect(() => Nip104[decode](event(draft))).toThrow(reason);
  });
});
