import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { verify } from './secp256k1.ts';

/** Published with BIP-340. Nostr signs 32 bytes only: the few examples of other lengths are left out. */
const examples = readFileSync(new URL('../vectors/bip340.csv', import.meta.url), 'utf8')
  .split('\n')
  .slice(1)
  .map((line) => line.toLowerCase().split(','))
  .filter((fields) => fields[4]?.length === 64);

test.for(examples)('example %s of BIP-340', ([, , pubkey = '', , id = '', sig = '', result]) => {
  expect(verify({ id, pubkey, sig })).toBe(result === 'true');
});

test('what is no key or no signature is a wrong one', () => {
  const [, , pubkey = '', , id = '', sig = ''] = examples[0] ?? [];
  const hostile = ['', '0', 'zz'.repeat(64), `${sig}00`].map((text) => ({ id, pubkey, sig: text }));
  for (const signed of [...hostile, { id, pubkey: '', sig }]) expect(verify(signed)).toBe(false);
});
