import { afterEach, expect, test, vi } from 'vitest';
import type { Localized } from '../../vl_localizable/Localized.ts';
import type { LocaleType } from '../../vl_localizable/localeTags.ts';
import { VLDateUtils } from './VLDateUtils.ts';

afterEach(() => void vi.useRealTimers());

test.each<[time: string, label: string, others?: Partial<Record<LocaleType, string>>]>([
  ['2026-03-30T00:05', '00:05'],
  ['2026-03-29T23:59', 'yesterday 23:59'],
  ['2026-03-28T00:01', 'Saturday', { de: 'Samstag', az: '28.03' }],
  ['2026-03-31T08:00', 'Tuesday'],
  ['2026-03-20T08:00', '03/20', { de: '20. März', zh: '3月20日', az: '20.03' }],
  [
    '2025-12-24T08:00',
    '12/24/2025',
    { fr: '24 déc. 2025', zh_tw: '2025年12月24日', az: '24.12.2025' },
  ],
])('on 30 March, %s is "%s"', (time, label, others = {}) => {
  vi.useFakeTimers({ now: new Date('2026-03-30T09:00') });
  const show = (language: string) =>
    VLDateUtils.convertTimeFormatString2(new Date(time).getTime(), {
      text: (key: string, { number = '', time = '' } = {}) =>
        number || `${key.replace('vl_common.', '')} ${time}`,
      localeNotifier: { value: language },
    } as Localized);
  expect(show('en')).toBe(label);
  for (const [language, words] of Object.entries(others)) expect(show(language)).toBe(words);
});
