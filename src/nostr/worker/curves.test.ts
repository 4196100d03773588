import { readFileSync } from 'node:fs';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { describe, expect, test } from 'vitest';
import vectors from '../vectors/nip44.json' with { type: 'json' };
import { fastCurve } from './fastCurve.ts';
import { getConversationKey } from './Nip44v2.ts';
import { verify } from './secp256k1.ts';
import { smallCurve } from './smallCurve.ts';

/** Published with BIP-340. Nostr signs 32 bytes only: the few examples of other lengths are left out. */
const examples = readFileSync(new URL('../vectors/bip340.csv', import.meta.url), 'utf8')
  .split('\n')
  .slice(1)
  .map((line) => line.toLowerCase().split(','))
  .filter((fields) => fields[4]?.length === 64);
const signed = examples.filter(([, privateKey]) => privateKey).map((fields) => fields.slice(0, 6));

const KEY = '3'.padStart(64, '0');
const PUBLIC_KEY = 'f9308a019258c31049344f85f89d5229b531c845836f99b08601f113bce036f9';
const ORDER = 'fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364141';
const FIELD = 'fffffffffffffffffffffffffffffffffffffffffffffffffffffffefffffc2f';
const OFF_CURVE = 'eefdea4cdb677750a420fee807eacf21eb9898ae79b9768766e4faa04a2d4a34';

const noPrivateKeys = {
  zero: '0'.repeat(64),
  'the order': ORDER,
  'more than the order': 'f'.repeat(64),
  nothing: '',
  'a byte less': KEY.slice(2),
  'a byte more': `00${KEY}`,
};
const noPublicKeys = {
  'off the curve': OFF_CURVE,
  'the size of the field': FIELD,
  'one more than that': FIELD.replace('2f', '30'),
  zero: '0'.repeat(64),
  nothing: '',
  'a byte less': PUBLIC_KEY.slice(2),
  'a byte more': `${PUBLIC_KEY}00`,
  'both coordinates': PUBLIC_KEY + PUBLIC_KEY,
};

describe.for([
  ['small', smallCurve, fastCurve],
  ['fast', fastCurve, smallCurve],
] as const)('the %s curve', ([, curve, other]) => {
  test.for(examples)('example %s of BIP-340', ([, , pubkey = '', , id = '', sig = '', result]) => {
    const isRight = () => curve.verify(hexToBytes(sig), hexToBytes(id), hexToBytes(pubkey));
    expect(isFalseOrThrows(isRight)).toBe(result !== 'true');
  });

  test.for(signed)('signs as example %s of BIP-340', ([, ...fields]) => {
    const [key = '', owner = '', chance = '', text = '', signature = ''] = fields;
    const [privateKey, publicKey, random, id, sig] = bytesOf(key, owner, chance, text, signature);
    expect(curve.getPublicKey(privateKey)).toEqual(publicKey);
    expect(curve.sign(id, privateKey, random)).toEqual(sig);
    expect(other.verify(curve.sign(id, privateKey, id), id, publicKey)).toBe(true);
  });

  test('shares the published secrets of NIP-44', () => {
    for (const { sec1, pub2, conversation_key } of vectors.v2.valid.get_conversation_key) {
      const secret = curve.shareSecret(hexToBytes(sec1), hexToBytes(pub2));
      expect(bytesToHex(getConversationKey(secret))).toBe(conversation_key);
    }
    for (const { sec1, pub2 } of vectors.v2.invalid.get_conversation_key) {
      expect(() => curve.shareSecret(hexToBytes(sec1), hexToBytes(pub2))).toThrow();
    }
  });

  test.for(Object.entries(noPrivateKeys))('%s is no private key', ([, text]) => {
    const [id, publicKey, privateKey] = bytesOf(KEY, PUBLIC_KEY, text);
    expect(() => curve.getPublicKey(privateKey)).toThrow();
    expect(() => curve.sign(id, privateKey, id)).toThrow();
    expect(() => curve.shareSecret(privateKey, publicKey)).toThrow();
  });

  test.for(Object.entries(noPublicKeys))('%s is no public key', ([, text]) => {
    const [id, publicKey] = bytesOf(KEY, text);
    const signature = curve.sign(id, id, id);
    expect(isFalseOrThrows(() => curve.verify(signature, id, publicKey))).toBe(true);
    expect(() => curve.shareSecret(id, publicKey)).toThrow();
  });

  test.for([0, 31, 33, 64])('signs and checks no text of %i bytes', (length) => {
    const [key, publicKey] = bytesOf(KEY, PUBLIC_KEY);
    const text = new Uint8Array(length);
    expect(() => curve.sign(text, key, key)).toThrow();
    expect(isFalseOrThrows(() => curve.verify(curve.sign(key, key, key), text, publicKey))).toBe(
      true,
    );
  });
});

test('what is no key or no signature is a wrong one', () => {
  const [, , pubkey = '', , id = '', sig = ''] = examples[0] ?? [];
  expect(verify({ id, pubkey, sig })).toBe(true);
  const hostile = ['', '0', 'zz'.repeat(64), `${sig}00`].map((text) => ({ id, pubkey, sig: text }));
  for (const signed of [...hostile, { id, pubkey: '', sig }]) expect(verify(signed)).toBe(false);
});

function bytesOf<Texts extends string[]>(...texts: Texts) {
  return texts.map(hexToBytes) as { [Index in keyof Texts]: Uint8Array };
}

function isFalseOrThrows(check: () => boolean): boolean {
  try {
    return !check();
  } catch {
    return true;
  }
}
