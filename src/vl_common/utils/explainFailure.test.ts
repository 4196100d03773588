import { expect, test, vi } from 'vitest';
import { Failure } from '../../platform/Failure.ts';
import { explainFailure } from './explainFailure.ts';

const explain = (error: unknown, otherwise?: string) =>
  explainFailure(error, (key, { words = '' } = {}) => `${key} ${words}`.trim(), otherwise);

const silence = new Failure('SilentRelayError', 'Time Out');

test.for([
  ['by its name', silence],
  ['as a copy from another thread', Object.assign(new Error('Time Out'), { name: silence.name })],
  [
    'by what lies below it',
    new Error('Login failed', { cause: new Error('', { cause: silence }) }),
  ],
])('a failure is explained %s', ([, error]) => {
  expect(explain(error)).toMatch(/^vl_common.relay_is_silent/);
});

test('a failure that nobody can do anything about is for the console', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const failures = [new Error('invalid mls group'), { message: 'no' }, undefined];
  for (const failure of failures) expect(explain(failure)).toBe('vl_common.something_failed');
  expect(explain(failures[0], 'vl_chat.delete_failed')).toBe('vl_chat.delete_failed');
  expect(log.mock.calls).toEqual([...failures, failures[0]].map((failure) => [failure]));
});

test.for([
  ['blocked: not here', 'blocked: not here'],
  ['a\u0000\r\n\n\u2028b', 'a b'],
  ['\u2069\u202edesrever', 'desrever'],
  ['👩‍👩‍👧 می‌خواهم', '👩‍👩‍👧 می‌خواهم'],
  ['😀'.repeat(10_000), `${'😀'.repeat(80)}…`],
])('a relay that says %j is quoted', ([words = '', quotation]) => {
  const refusal = new Failure('RefusedByRelayError', words);
  expect(explain(refusal)).toBe(`vl_common.relay_refuses ${quotation}`);
});
