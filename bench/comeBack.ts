/*
 * Measures how soon working relays serve the app again when others have gone silent. Its own
 * socket opener decides which relays answer and keeps the sockets, so each round can connect to
 * all, cut everything and let only two come back. A relay counts as back once it has sent the end
 * of its stored events.
 */
import type { Client } from '../src/app/Client.ts';
import { RelayKind } from '../src/chatcore/common/network/RelayKind.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';
import { middleOf, RUNS, time } from './timing.ts';

/** While the app was in the background all connections ended, and three of five relays don't answer any more. */
export async function comeBack({ needs, callBacks }: Client, relays: string[]): Promise<string[]> {
  const [home = '', ...others] = relays;
  const living = relays.slice(0, 2);
  const sockets = new Set<WebSocket>();
  let answering = relays;
  let hasAnswered = (_relay: string) => {};
  const openSocket = async (relay: string) => {
    // Never settles, like a relay that neither accepts nor refuses.
    if (!answering.includes(relay)) return new Promise<never>(() => {});
    const socket = await needs.openSocket(relay);
    sockets.add(socket);
    socket.addEventListener('message', ({ data }) => {
      if (String(data).startsWith('["EOSE"')) hasAnswered(relay);
    });
    return socket;
  };
  const subscribed = (expected: string[]) =>
    new Promise<void>((resolve) => {
      const missing = new Set(expected);
      // Resolves when the last expected relay answers. Repeated answers and other relays delete
      // nothing and so are ignored. Each call replaces the handler, so only one wait can run at a
      // time.
      hasAnswered = (relay) => missing.delete(relay) && !missing.size && resolve();
    });
  const signer = new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr);
  const world = { needs: { ...needs, openSocket }, callBacks };

  const times: number[] = [];
  while (times.length < RUNS) {
    answering = relays;
    const all = subscribed(relays);
    const { circle } = await enterCircle(world, signer, home);
    await circle.connect.connectRelays(others, RelayKind.circleRelay);
    await all;
    // Before the sockets are closed, so that even a reconnect that the closing itself sets off
    // finds the three silent.
    answering = living;
    for (const socket of sockets) socket.close();
    sockets.clear();
    times.push(
      await time(async () => {
        // Not awaited, as three of its sockets never open. The wait below is set up in the same
        // turn, before any answer can arrive.
        circle.connect.checkAndReconnectIfNeeded().catch(console.error);
        await subscribed(living);
      }),
    );
    await circle.close();
  }
  return [
    `come back while three of five relays are dead: the others go on after ${middleOf(times).toFixed(0)} ms`,
  ];
}
