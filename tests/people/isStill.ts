/** Runs in a page. Returns whether nothing moves, apart from what turns forever, like the sign that something loads. */
export function isStill(): boolean {
  return document.getAnimations().every(({ effect, playState }) => {
    const isEndless = effect?.getComputedTiming().iterations === Number.POSITIVE_INFINITY;
    return isEndless || playState !== 'running';
  });
}
