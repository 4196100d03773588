type Run = () => Promise<unknown>;

export const RUNS = 15;

export async function time(run: Run): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

export function middleOf(values: number[]): number {
  return values.sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}

/** Returns the middle time in milliseconds. The first run warms up and does not count. */
export async function medianTime(run: Run): Promise<number> {
  await run();
  const times: number[] = [];
  while (times.length < RUNS) times.push(await time(run));
  return middleOf(times);
}

/** Returns how many times as long as the yardstick `run` takes. They take turns, so that a slow moment meets both. */
export async function ratio(run: Run, yardstick: Run): Promise<number> {
  await run();
  await yardstick();
  const ratios: number[] = [];
  while (ratios.length < RUNS) ratios.push((await time(run)) / (await time(yardstick)));
  return middleOf(ratios);
}

/** Returns for how many milliseconds the page could not have answered a touch while `run` was under way. */
export async function longestTask(run: Run): Promise<number> {
  const longest: number[] = [];
  while (longest.length < RUNS) longest.push(await longestPause(run));
  return middleOf(longest);
}

async function longestPause(run: Run): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let longest = 0;
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    port2.postMessage(0);
  };
  port2.postMessage(0);
  await run();
  port1.close();
  return longest;
}
