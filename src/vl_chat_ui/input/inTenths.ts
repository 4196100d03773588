/** Returns the length of a recording in seconds, as people read it: 7.0, for example. What has not passed does not count. */
export function inTenths(seconds: number): string {
  return (Math.floor(seconds * 10) / 10).toFixed(1);
}
