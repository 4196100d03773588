import { expect, test, vi } from 'vitest';

test.for([
  ['has the large file', new Response(), 1],
  ['lacks it, but has much to do', undefined, 200],
] as const)('a browser that %s gets the fast curve', async ([, stored, calls]) => {
  vi.resetModules();
  vi.stubGlobal('caches', { match: async () => stored });
  const { fastCurve } = await import('./fastCurve.ts');
  const isFast = vi.spyOn(fastCurve, 'getPublicKey');
  const { getPublicKey } = await import('./secp256k1.ts');
  const key = '3'.padStart(64, '0');
  for (let call = 1; call < calls; call++) getPublicKey(key);
  expect(isFast).not.toHaveBeenCalled();
  await expect.poll(() => getPublicKey(key) && isFast.mock.calls.length).toBeGreaterThan(0);
  vi.unstubAllGlobals();
});
