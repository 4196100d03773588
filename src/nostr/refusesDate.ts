/** Relays have no common words for it. */
const ABOUT_DATES =
  /created_at|creation (date|time)|timestamp|in the (future|past)|ephemeral event expired/i;

/** Returns whether a relay refuses an event for its date: then the clock of this device is wrong. */
export function refusesDate(refusal: string): boolean {
  return ABOUT_DATES.test(refusal);
}
