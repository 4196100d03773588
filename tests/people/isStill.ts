/** Runs in a page. What turns forever, like the sign that something loads, does not count. */
export function isStill(): boolean {
  return document.getAnimations().every(({ effect, playState }) => {
    const isEndless = effect?.getComputedTiming().iterations === Number.POSITIVE_INFINITY;
    return isEndless || playState !== 'running';
  });
}
