const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/**
 * Returns a name or another value for the middle of a text. If one of the two runs from right to left, invisible marks
 * keep them from rearranging each other.
 */
export function isolate(value: string, text: string): string {
  return RIGHT_TO_LEFT.test(value + text) ? `\u2068${value}\u2069` : value;
}
