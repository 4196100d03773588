import { afterEach, expect, test, vi } from 'vitest';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { VLDateUtils } from './VLDateUtils.ts';

afterEach(() => void vi.useRealTimers());

test.each<[time: string, label: string, inChinese?: string]>([
  ['2026-03-30T00:05', '00:05'],
  ['2026-03-29T23:59', 'yesterday 23:59'],
  ['2026-03-28T00:01', 'Saturday'],
  ['2026-03-31T08:00', 'Tuesday'],
  ['2026-03-20T08:00', '03/20'],
  ['2025-12-24T08:00', '12/24/2025', '2025年12月24日'],
])('on 30 March, %s is "%s"', (time, label, inChinese) => {
  vi.useFakeTimers({ now: new Date('2026-03-30T09:00') });
  const show = (language: string) =>
    VLDateUtils.convertTimeFormatString2(new Date(time).getTime(), {
      text: (key: string, { time = '' } = {}) => `${key.replace('vl_common.', '')} ${time}`,
      localeNotifier: { value: language },
    } as Localized);
  expect(show('en')).toBe(label);
  if (inChinese) expect(show('zh')).toBe(inChinese);
});
