import { expect, test } from 'vitest';
import { dayFormat } from '../../vl_common/utils/dayFormat.ts';
import type { LocaleType } from '../../vl_localizable/localeTags.ts';
import { getVerboseDateTimeRepresentation } from './getVerboseDateTimeRepresentation.ts';

const text = (_key: string, { number = '', day = '', time = '' } = {}) =>
  number || `${day}, ${time}`;
const now = new Date(2026, 2, 3, 23, 59);

test.each<[LocaleType, Date, string]>([
  ['en', new Date(2026, 2, 3, 9, 5), '09:05'],
  ['en', new Date(2026, 2, 3, 0, 0), '00:00'],
  ['en', new Date(2026, 2, 2, 14, 5), 'Mar 2, 14:05'],
  ['en', new Date(2025, 2, 3, 14, 5), 'Mar 3, 14:05'],
  ['de', new Date(2026, 0, 5, 14, 5), '5. Jan., 14:05'],
  ['ar', new Date(2026, 0, 5, 14, 5), '5 يناير, 14:05'],
  ['az', new Date(2026, 0, 5, 14, 5), '05.01, 14:05'],
  ['fa', new Date(2026, 0, 5, 14, 5), '۱۵ دی, 14:05'],
])('%s %s', (language, time, expected) => {
  expect(getVerboseDateTimeRepresentation(time, dayFormat(language), text, now)).toBe(expected);
});
