/*
 * Drives two pages through repeated calls and takes the middle of the times for ringing,
 * connecting and ending. The pages first enter the relay, one scans the other's code and starts a
 * chat, and the other joins it. Times come from the pages' own clocks as `Date.now()`, so the two
 * pages must share a clock.
 */
import type { Browser } from './Browser.ts';
import { middleOf } from './timing.ts';

const ROUNDS = 7;

/** Two people call each other over a relay that is far away. */
export async function measureCalls(
  openPage: () => Promise<Browser>,
  farRelay: string,
): Promise<string[]> {
  const [ann, bob] = await Promise.all([openPage(), openPage()]);
  try {
    for (const page of [ann, bob]) {
      await page.evaluate(when(`'caller' in globalThis`)); // it may still be starting
      await page.evaluate(`person.enter('${farRelay}', 'Somebody')`);
    }
    const code = await bob.evaluate<{ pubkey: string }>('person.showCode()');
    await ann.evaluate(`person.scan(${JSON.stringify(code)})`);
    const group = await ann.evaluate<string>(`person.startChat('${code.pubkey}')`);
    await bob.evaluate(`person.join('${group}')`);

    const times: [number[], number[], number[]] = [[], [], []];
    while (times[0].length < ROUNDS) {
      // Starts to watch before the call is made and is awaited later, so that the moment of
      // ringing is not missed.
      const ringing = bob.evaluate<number>(when(`caller.state() === 'ringing'`));
      // The comma expression returns the time right after the call is started, without waiting for
      // what `call` returns.
      const called = await ann.evaluate<number>(
        `(caller.call('${group}', '${code.pubkey}'), Date.now())`,
      );
      times[0].push((await ringing) - called);
      const connected = ann.evaluate<number>(when(`caller.state() === 'connected'`));
      const accepted = await bob.evaluate<number>('(caller.accept(), Date.now())');
      times[1].push((await connected) - accepted);
      const hungUp = await ann.evaluate<number>('(caller.hangUp(), Date.now())');
      times[2].push((await ann.evaluate<number>(when('!caller.cameras().length'))) - hungUp);
      // The other side must have ended too, or its next wait for ringing could begin in the middle
      // of this call.
      await bob.evaluate(when(`caller.state() === 'ended'`));
    }
    const [ring, connect, end] = times.map((values) => middleOf(values).toFixed(0));
    return [
      `from the call to its ringing, over a relay that is far away: ${ring} ms`,
      `from accepting it to being connected: ${connect} ms`,
      `from hanging up to the camera's end: ${end} ms`,
    ];
  } finally {
    await Promise.all([ann.close(), bob.close()]);
  }
}

/** Returns an expression that resolves to the time at which the condition is true. */
export function when(condition: string): string {
  // The condition is pasted in as source text and runs in the page. It is checked at once and then
  // again after a timer of 1 ms, and the promise stays open for as long as the condition is false.
  return `new Promise((resolve) => {
    const look = () => (${condition} ? resolve(Date.now()) : setTimeout(look, 1));
    look();
  })`;
}
