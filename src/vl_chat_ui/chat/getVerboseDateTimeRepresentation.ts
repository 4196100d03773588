import { clockTime } from '../../vl_common/utils/VLDateUtils.ts';

/** To be kept: making one takes longer than drawing a message. */
export function dayFormat(languageTag: string): Intl.DateTimeFormat {
  const calendar = { calendar: 'gregory', numberingSystem: 'latn' };
  return new Intl.DateTimeFormat(languageTag, { month: 'short', day: 'numeric', ...calendar });
}

/** `14:05`, and for another day `Jan 5, 14:05`. */
export function getVerboseDateTimeRepresentation(
  time: Date,
  days: Intl.DateTimeFormat,
  now = new Date(),
): string {
  const isToday = time.toDateString() === now.toDateString();
  return isToday ? clockTime(time) : `${days.format(time)}, ${clockTime(time)}`;
}
