import type { Client } from './Client.ts';

/** Back in the app after a while: threads and connections may have died without a word, and the user may be a member no more. */
export function followReturns({ host, login }: Client): void {
  document.addEventListener('visibilitychange', () => {
    const { core, signer } = login.state.value;
    if (document.visibilityState !== 'visible' || !core) return;
    host.threads.initialize();
    core.circle.connect.checkAndReconnectIfNeeded().catch(console.error);
    core.tenant.makeSure();
    if (signer && 'checkAndReconnectIfNeeded' in signer)
      signer.checkAndReconnectIfNeeded().catch(console.error);
  });
}
