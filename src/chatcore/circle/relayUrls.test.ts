import { expect, test } from 'vitest';
import { extractTenantIdFromRelay, isSameRelay, plainRelay } from './relayUrls.ts';

test.for([
  ['wss://a.example/', true],
  ['WSS://A.Example:443', true],
  ['wss://a.example//', true],
  ['ws://a.example', false],
  ['wss://a.example:444', false],
  ['wss://a.example/family', false],
  ['', false],
] as const)('"%s" leads to wss://a.example: %s', ([address, isSame]) => {
  expect(isSameRelay(address, 'wss://a.example')).toBe(isSame);
});

test('an address is no sentence', () => {
  expect(plainRelay('wss://eve/ Your key\u202e is lost')).toBe(
    'wss://eve/%20Your%20key%E2%80%AE%20is%20lost',
  );
});

test('a hosted circle has one name', () => {
  for (const address of ['wss://a.example/family', 'wss://a.example/family/'])
    expect(extractTenantIdFromRelay(address)).toBe('family');
  for (const address of ['wss://a.example/', 'family'])
    expect(extractTenantIdFromRelay(address)).toBeUndefined();
});
