import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { trace } from './trace.ts';

const event = { kind: 9, id: 'ab'.repeat(32), content: 'A secret', pubkey: 'Ann' };

beforeEach(() => {
  vi.stubEnv('TRACE', '');
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.for([
  ['a page', { location: { search: '?trace' }, name: '' }],
  ['a worker', { location: { search: '?type=module' }, name: '?trace' }],
] as const)('%s tells what becomes of events, and nothing of what is in them', ([, self]) => {
  vi.stubGlobal('self', self);
  const log = vi.spyOn(console, 'info').mockReturnValue();
  trace('received', event, 'wss://a.example');
  trace('dropped', JSON.stringify(['EVENT', 'subscription', event]), 'its time is over');
  trace('dropped', '["A secret', `SyntaxError: "A secret" is not valid JSON`);
  expect(log.mock.calls).toEqual([
    ['received 9 abababab: wss://a.example'],
    ['dropped 9 abababab: its time is over'],
    ['dropped ? ?: This is no JSON'],
  ]);
});

test('nobody is told who has not asked', () => {
  vi.stubGlobal('self', { location: { search: '' }, name: '' });
  const log = vi.spyOn(console, 'info').mockReturnValue();
  trace('received', event, 'wss://a.example');
  expect(log).not.toHaveBeenCalled();
});
