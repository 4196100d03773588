/** Relays have no common words for it, and say it as a refusal or as a notice. */
const ABOUT_PACE = /rate.?limit|too many concurrent/i;

/** Returns whether a relay gets too much at the moment: it takes the same a little later. */
export function asksForLess(words: string): boolean {
  return ABOUT_PACE.test(words);
}
