import { expect, test } from 'vitest';
import { failureOf } from './failureOf.ts';

test.for([
  ['invalid: created_at too late', 'WrongClockError'],
  ['invalid: created_at too early', 'WrongClockError'],
  ['invalid: ephemeral event expired', 'WrongClockError'],
  ['invalid: event creation date is too far off from the current time', 'WrongClockError'],
  ['rejected: it is more than 900 seconds in the future', 'WrongClockError'],
  ['invalid: auth event timestamp is out of range', 'WrongClockError'],
  ['blocked: this event was deleted', 'RefusedByRelayError'],
  ['invalid: event has expired', 'RefusedByRelayError'],
  ['rate-limited: for the next minutes', 'RefusedByRelayError'],
])('a relay that says "%s" leads to a %s', ([message = '', name]) => {
  expect(failureOf({ status: false, message, isRefusal: true })).toMatchObject({ name, message });
});
