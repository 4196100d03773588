import { clockTime } from '../../vl_common/utils/VLDateUtils.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';

/** To be kept: making one takes longer than drawing a message. */
export function dayFormat(languageTag: string): Intl.DateTimeFormat {
  const calendar = { calendar: 'gregory', numberingSystem: 'latn' };
  return new Intl.DateTimeFormat(languageTag, { month: 'short', day: 'numeric', ...calendar });
}

/** `14:05`, and for another day `Jan 5, 14:05`. */
export function getVerboseDateTimeRepresentation(
  time: Date,
  days: Intl.DateTimeFormat,
  text: Localized['text'],
  now = new Date(),
): string {
  const isToday = time.toDateString() === now.toDateString();
  const clock = clockTime(time);
  return isToday ? clock : text('vl_common.day_and_time', { day: days.format(time), time: clock });
}
