import { expect, test } from 'vitest';
import { isPaidRelay } from './isPaidRelay.ts';

test.each([
  ['wss://circles.example/a1b2', true],
  ['wss://circles.example:8443', true],
  ['wss://relay.example/circles.example', false],
  ['', false],
  ['circles.example', false],
])('a hosted circle is known by its host: "%s"', (relayUrl, isPaid) => {
  const operator = { circleApiBaseUrl: 'https://circles.example' };
  expect(isPaidRelay(relayUrl, operator)).toBe(isPaid);
});
