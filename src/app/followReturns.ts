import { whenSeenAgain } from '../platform/whenHidden.ts';
import type { Client } from './Client.ts';

/** In milliseconds. Whoever taps or types after such a pause, and does not only scroll, soon waits for the relay. */
const LONGEST_SILENCE = 10_000;

/**
 * Does what is due when people return to the app: new messages in the open chat are seen now, connections may have died
 * silently, and the user may not be a member of the circle any more. Connections are also checked when they go on after a
 * pause.
 */
export function followReturns({ hub, login }: Client): void {
  whenSeenAgain(() => {
    const { core, signer } = login.state.value;
    if (!core) return;
    hub.lookAgain();
    core.circle.connect.checkAndReconnectIfNeeded().catch(console.error);
    core.circle.work.hurry();
    core.tenant.makeSure();
    if (signer && 'checkAndReconnectIfNeeded' in signer)
      signer.checkAndReconnectIfNeeded().catch(console.error);
  });
  const check = () => login.state.value.core?.circle.connect.checkSilent(LONGEST_SILENCE);
  for (const type of ['click', 'input']) addEventListener(type, check, { capture: true });
}
