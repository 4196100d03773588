/*
 * Times how long a channel takes to show its newest messages, and how long the page is blocked
 * when many arrive together. It first writes a channel and its history to the relay, then enters
 * the circle anew for each timed round. The last reader stays for the burst, which a worker sends.
 * Both parts wait on one shared counter that the message callback drives.
 */
import type { Client } from '../src/app/Client.ts';
import { currentUnixTimestampSeconds } from '../src/nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../src/nostr/Event.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';
import { longTask } from './screens/longTask.ts';
import { middleOf, time } from './timing.ts';

/** How many come by themselves. */
const NEWEST = 200;
const AT_ONCE = 2000;
const ROUNDS = 5;

/** Measures channels of other Nostr apps: somebody follows a link to one, and then many people write there. */
export async function channels(client: Client, relay: string): Promise<string[]> {
  const { callBacks, needs } = client;
  const signer = new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr);
  // Replaced by each `hear`, so only one wait can run at a time. The callback below calls it
  // through a function of its own and so reaches the newest one.
  let heard = () => {};
  const hear = (count: number) =>
    new Promise<void>((resolve) => {
      // Resolves at the call that brings the count to zero: with 3 it goes 2, 1, 0. Later calls
      // make it negative and do nothing more.
      heard = () => --count || resolve();
    });
  const publicChats = { ...callBacks.publicChats, publicMessageCallBack: () => heard() };
  const extendedFeatures = { badges: [], lightningDomain: 'money.example' };
  const open = {
    needs: { ...needs, operator: { ...needs.operator, extendedFeatures } },
    callBacks: { ...callBacks, publicChats },
  };
  const enter = async () => {
    const core = await enterCircle(open, signer, relay);
    await core.circle.connect.waitForRelayConnection({ relay });
    return core;
  };

  let reader = await enter();
  const creation = await Event.from({ kind: 40, content: '{"name":"Trains"}' }, signer);
  const now = currentUnixTimestampSeconds();
  /** Nobody writes so much in one second. */
  const write = (count: number, end: number) =>
    Promise.all(
      Array.from({ length: count }, (_, i) => {
        const tags = [['e', creation.id, '', 'root']];
        // One second apart, oldest first. 200 messages that end at `now - 60` get the times from
        // `now - 260` to `now - 61`.
        const draft = { kind: 42, tags, content: `Message ${i}`, createdAt: end - count + i };
        return Event.from(draft, signer);
      }),
    );
  // One after the other, so the relay has the channel before the first message that refers to it.
  for (const event of [creation, ...(await write(NEWEST, now - 60))])
    await reader.circle.connect.sendEvent(event, { toRelays: [relay] });

  const times: number[] = [];
  while (times.length < ROUNDS) {
    // Closing and entering lie outside the measured time.
    await reader.circle.close();
    reader = await enter();
    const follow = async () => {
      // Counts from before the channel is added, as messages may come before the next line runs.
      const newest = hear(NEWEST);
      if (!(await reader.channels.find(creation.id))) throw new Error('There is no channel');
      reader.channels.add(creation.id);
      await newest;
    };
    times.push(await time(follow));
  }
  // Signed and serialized beforehand, so that this work does not count as a long task of the
  // reader.
  const frames = (await write(AT_ONCE, now)).map((event) =>
    JSON.stringify(['EVENT', Event.toJson(event)]),
  );
  const longest = await longTask(async () => {
    const all = hear(AT_ONCE);
    // Sends from a thread of its own, so that only the receiving can block this one.
    const others = new Worker(new URL('./screens/friendWorker.ts', import.meta.url), {
      type: 'module',
    });
    others.postMessage({ relay, frames });
    await all;
    others.terminate();
  });
  await reader.circle.close();
  return [
    `from a link to a channel's newest messages, over a relay that is far away: ${middleOf(times).toFixed(0)} ms`,
    `longest task while ${AT_ONCE} messages arrive there: ${longest}`,
  ];
}
