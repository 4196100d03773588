/** In milliseconds, of the tasks that hold up the page meanwhile. Shorter ones than 50 count as none. */
export async function longTask(run: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  const note = (entries: PerformanceEntry[]) => {
    for (const { duration } of entries) longest = Math.max(longest, duration);
  };
  const observer = new PerformanceObserver((list) => note(list.getEntries()));
  observer.observe({ type: 'longtask' });
  await run();
  note(observer.takeRecords());
  observer.disconnect();
  return longest;
}
