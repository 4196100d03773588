/*
 * Compares the app's way of fetching stored events with the bare cost of checking their
 * signatures, and five relays with one. All runs share one opened circle with its database, but
 * each builds its own connections and counts what reaches the handler. A run ends when the app
 * says that it has caught up, and fails if the count is not exact.
 */
import type { Client } from '../src/app/Client.ts';
import { OpenCircle } from '../src/chatcore/circle/OpenCircle.ts';
import { AboutRelays } from '../src/chatcore/common/network/AboutRelays.ts';
import { CatchUp } from '../src/chatcore/common/network/CatchUp.ts';
import { Connect } from '../src/chatcore/common/network/Connect.ts';
import { EventCache } from '../src/chatcore/common/network/EventCache.ts';
import { RelayKind } from '../src/chatcore/common/network/RelayKind.ts';
import { RunningWork } from '../src/chatcore/common/thread/RunningWork.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { startBareCalls } from './events.ts';
import { STORED } from './stored.ts';
import { longestTask, ratio } from './timing.ts';

/** Measures the way from what relays have stored to its handler. */
export async function catchUp({ needs }: Client, relays: string[]): Promise<string[]> {
  const circle = await OpenCircle.open({
    needs,
    signer: new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr),
    circleId: 'catch-up',
    circleRelayUrl: '',
    databaseKey: 'a1'.repeat(32),
  });
  const bare = startBareCalls();
  // Leaves the signatures in the worker, where `verify` finds them. The returned frames are not
  // needed here.
  await bare.makeFrames(STORED.month);

  const [one = ''] = relays;
  const month = () => receiveAll(circle, [one], 'month');
  const toChecks = await ratio(month, () => bare.verify(STORED.month));
  const longest = await longestTask(month);
  // Both sides ask for the same week, so the ratio shows what four more relays cost.
  const toOne = await ratio(
    () => receiveAll(circle, relays, 'week'),
    () => receiveAll(circle, [one], 'week'),
  );
  await circle.close();
  return [
    `catch up with 5,000 events: ${toChecks.toFixed(2)} times the bare signature checks`,
    `no pause meanwhile longer than ${longest.toFixed(0)} ms`,
    `catch up on five relays: ${toOne.toFixed(2)} times as long as on one of them`,
  ];
}

/** Receives all stored events, like somebody who has none yet. */
async function receiveAll(
  { needs, signer, database }: OpenCircle,
  relays: string[],
  group: keyof typeof STORED,
): Promise<void> {
  // New for each run, so that no open connection or running work carries over from the last one.
  const work = new RunningWork();
  const connect = new Connect({
    openSocket: needs.openSocket,
    readFrames: needs.nostr.readFrames,
    signer,
    eventCache: new EventCache(database),
    aboutRelays: new AboutRelays(needs, work),
    work,
  });
  let received = 0;
  await new Promise<void>((caughtUp) => {
    // Follows before any relay is connected, so the subscription is already known when the first
    // connection opens.
    new CatchUp(connect, database, work).follow({
      kinds: [445],
      by: '#h',
      // The name of the stored set is also the group that is asked for, and the key of the
      // expected count.
      sources: () => [group],
      relayKinds: [RelayKind.circleRelay],
      overlap: { entering: 86_400, returning: 3600 },
      turnOf: () => group,
      receive: async (events) => {
        received += events.length;
      },
      caughtUp,
    });
    connect.connectRelays(relays, RelayKind.circleRelay);
  });
  // Closes before the count is checked, so the connections end even when the run fails.
  connect.closeAllConnects();
  // One relay and five have to give the same number. An event handled twice fails the run just as
  // a missing one does.
  if (received !== STORED[group]) throw new Error(`${received} events have come`);
}
