/** The time as events tell it. */
export function currentUnixTimestampSeconds(): number {
  return Math.floor(Date.now() / 1000);
}
