/** Returns how long the page stood still at most while `run` was under way. The browser only notes 50 ms and more. */
export async function longTask(run: () => Promise<unknown>): Promise<string> {
  let longest = 0;
  const note = (entries: PerformanceEntry[]) => {
    for (const { duration } of entries) longest = Math.max(longest, duration);
  };
  const observer = new PerformanceObserver((list) => note(list.getEntries()));
  observer.observe({ type: 'longtask' });
  await run();
  note(observer.takeRecords());
  observer.disconnect();
  return longest ? `${longest.toFixed(0)} ms` : 'under 50 ms';
}
