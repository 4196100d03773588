import { clockTime } from '../../vl_common/utils/VLDateUtils.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';

/** Returns `14:05`, or for another day `Jan 5, 14:05`. */
export function getVerboseDateTimeRepresentation(
  time: Date,
  days: Intl.DateTimeFormat,
  text: Localized['text'],
  now = new Date(),
): string {
  const isToday = time.toDateString() === now.toDateString();
  const clock = clockTime(time);
  if (isToday) return text('vl_common.number', { number: clock });
  return text('vl_common.day_and_time', { day: days.format(time), time: clock });
}
