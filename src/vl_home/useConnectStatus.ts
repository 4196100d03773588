import { useSyncExternalStore } from 'react';
import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { ConnectStatus } from '../chatcore/common/network/ConnectStatus.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';

/** Of the current circle's relay. Outside of circles nothing is missing. */
export function useConnectStatus(): ConnectStatus {
  const { core } = useNotifier(useApp().client.login.state);
  return useSyncExternalStore(
    (listener) => {
      core?.circle.connect.addConnectStatusListener(listener);
      return () => core?.circle.connect.removeConnectStatusListener(listener);
    },
    () => statusOf(core),
  );
}

function statusOf(core: ChatCoreManager | undefined): ConnectStatus {
  if (!core) return ConnectStatus.open;
  const { connect, relay } = core.circle;
  return connect.webSockets.get(relay)?.status ?? ConnectStatus.open;
}
