/**
 * Has to be called in a tap, before anything is awaited: in Safari only those players may sound that have begun in one.
 * What they play may come later.
 */
export function beginInTap(player: HTMLMediaElement): void {
  player.load();
}
