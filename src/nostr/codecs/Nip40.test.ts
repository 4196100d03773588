import { expect, test } from 'vitest';
import { currentUnixTimestampSeconds } from '../currentUnixTimestampSeconds.ts';
import { Nip40 } from './Nip40.ts';

const now = currentUnixTimestampSeconds();

test.for<[tags: string[][], isExpired: boolean]>([
  [[['expiration', String(now - 5)]], true],
  [[['expiration', String(now + 5)]], false],
  [[['expiration', '0']], false],
  [[['expiration', 'soon']], false],
  [[['expiration']], false],
  [[[], ['expiration', String(now + 5)], ['expiration', '1']], false],
  [[], false],
])('%j: expired %s', ([tags, isExpired]) => {
  expect(Nip40.expired({ tags })).toBe(isExpired);
});
