import { expect, test } from 'vitest';
import { chainDerivation } from './chainDerivation.ts';
import { deriveTreeSecret } from './mlsInternals.ts';
import { loadSuite } from './suite.ts';

test('a chain goes on as the library derives it', async () => {
  const { kdf } = await loadSuite();
  const secretAfter = chainDerivation();
  let secret = new Uint8Array(kdf.size).fill(7);
  for (const generation of [0, 1, 255, 256, 9999, 2 ** 32 - 1]) {
    const next = secretAfter(secret, generation);
    expect(next).toEqual(await deriveTreeSecret(secret, 'secret', generation, kdf.size, kdf));
    secret = Uint8Array.from(next);
  }
});
