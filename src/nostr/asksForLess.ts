/** Relays have no common words for it, and say it as a refusal or as a notice. */
const ABOUT_PACE = /rate.?limit/i;
const ABOUT_PLACES = /too many (concurrent|subscriptions)|subscription count/i;

/** Returns whether a relay gets too much at the moment: it takes the same a little later. */
export function asksForLess(words: string): boolean {
  return ABOUT_PACE.test(words) || asksForFewer(words);
}

/** Returns whether no more subscriptions can be open on a relay. */
export function asksForFewer(words: string): boolean {
  return ABOUT_PLACES.test(words);
}
