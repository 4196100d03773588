import { afterEach, expect, test, vi } from 'vitest';
import { PingHelper } from './PingHelper.ts';

afterEach(() => {
  vi.useRealTimers();
});

test.for([
  { name: 'opens after a second', event: 'onopen', delay: 1000, isReachable: true },
  { name: 'opens after three', event: 'onopen', delay: 3000, isReachable: false },
  { name: 'refuses', event: 'onclose', delay: 10, isReachable: false },
] as const)('a relay that $name: reachable $isReachable', async ({ event, delay, isReachable }) => {
  vi.useFakeTimers();
  const socket = { close: vi.fn(), onopen() {}, onclose() {} };
  const gate = { openSocket: async () => socket as unknown as WebSocket };
  setTimeout(() => socket[event](), delay);
  const answer = PingHelper.reachable(gate, 'ws://a.example');
  await vi.advanceTimersByTimeAsync(delay);
  expect(await answer).toBe(isReachable);
  expect(socket.close).toHaveBeenCalledOnce();
});

test('an address that no socket can be opened for is out of reach', async () => {
  const gate = { openSocket: () => Promise.reject(new SyntaxError('No address')) };
  expect(await PingHelper.reachable(gate, 'no address')).toBe(false);
});
