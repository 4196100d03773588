import type { Client } from './Client.ts';

/**
 * Back in the app after a while: people see what has come, connections may have died without a word, and the user may be
 * a member no more.
 */
export function followReturns({ hub, login }: Client): void {
  document.addEventListener('visibilitychange', () => {
    const { core, signer } = login.state.value;
    if (document.visibilityState !== 'visible' || !core) return;
    hub.lookAgain();
    core.circle.connect.checkAndReconnectIfNeeded().catch(console.error);
    core.tenant.makeSure();
    if (signer && 'checkAndReconnectIfNeeded' in signer)
      signer.checkAndReconnectIfNeeded().catch(console.error);
  });
}
