import { type LocaleType, localeTags } from '../../vl_localizable/localeTags.ts';

/** Dates have the calendar and digits of most chat apps, in every country. Only Persian keeps its own. */
const calendarOf = (locale: LocaleType) =>
  locale === 'fa' ? {} : ({ calendar: 'gregory', numberingSystem: 'latn' } as const);

/** Chromium knows no months and days of these languages: it would write "M03 4" and "Wed". */
export const isNameless = (locale: LocaleType): boolean => locale === 'az';

/** A phone may need a tenth of a second to make one. Travellers get new ones, since each knows one time zone only. */
const formats = new Map<string, Intl.DateTimeFormat>();

/** "Mar 4", as the language writes it. Returns the same object each time. */
export function dayFormat(locale: LocaleType, withYear = false): Intl.DateTimeFormat {
  const key = [locale, withYear, new Date().getTimezoneOffset()].join();
  const format = formats.get(key) ?? newFormat(locale, withYear);
  formats.set(key, format);
  return format;
}

function newFormat(locale: LocaleType, withYear: boolean): Intl.DateTimeFormat {
  const calendar = calendarOf(locale);
  const year = withYear ? ({ year: 'numeric' } as const) : {};
  if (isNameless(locale)) {
    const numbers = { month: '2-digit', day: '2-digit' } as const;
    return new Intl.DateTimeFormat(localeTags.ru, { ...year, ...numbers, ...calendar });
  }
  const names = { month: 'short', day: 'numeric' } as const;
  return new Intl.DateTimeFormat(localeTags[locale], { ...year, ...names, ...calendar });
}
