import type { Localized } from '../../vl_localizable/Localized.ts';
import { localeTags } from '../../vl_localizable/localeTags.ts';
import { dayFormat, isNameless } from './dayFormat.ts';

const A_DAY = 86_400_000;

export const VLDateUtils = {
  /** When something happened, as short as it can be told. `time` is in milliseconds. */
  convertTimeFormatString2(time: number, { text, localeNotifier }: Localized): string {
    const date = new Date(time);
    const days = Math.round((midnight(new Date()) - midnight(date)) / A_DAY);
    const clock = clockTime(date);
    if (days === 0) return text('vl_common.number', { number: clock });
    if (days === 1) return text('vl_common.yesterday', { time: clock });
    const locale = localeNotifier.value;
    if (days <= 7 && !isNameless(locale))
      return date.toLocaleDateString(localeTags[locale], { weekday: 'long' });
    const withYear = days > 30;
    return locale === 'en' ? inNumbers(date, withYear) : dayFormat(locale, withYear).format(date);
  },
};

/** `00:05` to `23:59`, in every language. */
export function clockTime(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** How long something takes: `05:09`, and an hour later `65:09`. */
export function minutesAndSeconds(seconds: number): string {
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

/** `05:09`, and an hour later `01:05:09`. */
export function formatDuration(seconds: number): string {
  const whole = Math.floor(seconds);
  const hours = Math.floor(whole / 3600);
  const rest = minutesAndSeconds(whole % 3600);
  return hours ? `${twoDigits(hours)}:${rest}` : rest;
}

/** Returns when the day has begun. Days between two dates have to be rounded: some have 23 or 25 hours. */
function midnight(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

/** `03/04`, which others than Americans would read as 3 April. */
function inNumbers(date: Date, withYear: boolean): string {
  const day = [date.getMonth() + 1, date.getDate()].map(twoDigits).join('/');
  return withYear ? `${day}/${date.getFullYear()}` : day;
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
