import type { Localized } from '../../vl_localizable/Localized.ts';
import { localeTags } from '../../vl_localizable/localeTags.ts';

const A_DAY = 86_400_000;

export const VLDateUtils = {
  /** When something happened, as short as it can be told. `time` is in milliseconds. */
  convertTimeFormatString2(time: number, { text, localeNotifier }: Localized): string {
    const date = new Date(time);
    const days = Math.round((midnight(new Date()) - midnight(date)) / A_DAY);
    const clock = clockTime(date);
    if (days === 0) return clock;
    if (days === 1) return text('vl_common.yesterday', { time: clock });
    const language = localeTags[localeNotifier.value];
    if (days <= 7) return date.toLocaleDateString(language, { weekday: 'long' });
    const isChinese = language.startsWith('zh');
    return formatDate(date, days > 30, isChinese);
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

/** Rounded days between two of them are right also when the clocks were changed. */
function midnight(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

function formatDate(date: Date, withYear: boolean, isChinese: boolean): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  if (isChinese) return `${withYear ? `${year}年` : ''}${month}月${day}日`;
  return `${twoDigits(month)}/${twoDigits(day)}${withYear ? `/${year}` : ''}`;
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
