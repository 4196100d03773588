/** Returns the name of a film's first picture in the circle's cache. `film` is its `fileId`, or later its link. */
export function nameOfStill(film: string): string {
  return `${film}_varloThumbnailSnapshot`;
}
