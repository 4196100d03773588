import { beginInTap } from '../vl_common/media/beginInTap.ts';
import type { Call } from './Call.ts';

/** Plays the call's sound without an element on a page: a film that leaves its page falls silent. */
export function playSound({ state, stream }: Call): void {
  const player = new Audio();
  beginInTap(player); // on “Call”
  stream.subscribe(() => {
    player.srcObject = stream.value ?? null;
    player.play().catch(console.error);
  });
  state.subscribe(() => {
    if (state.value === 'connecting') beginInTap(player); // on “Accept”
    if (state.value === 'ended') player.srcObject = null;
  });
}
