import { whenSeenAgain } from '../platform/whenHidden.ts';
import type { Client } from './Client.ts';

/**
 * Does what is due when people return to the app: new messages in the open chat are seen now, connections may have died
 * silently, and the user may not be a member of the circle any more.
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
}
