import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useText } from '../utils/useText.ts';
import { useApp } from '../VLApp.ts';

/**
 * Returns what titles say while the circle's relay is not connected, or still sends what people have missed: the same on
 * all pages.
 */
export function useMissingConnection() {
  const text = useText();
  const { circleRelayStatus, isLate } = useApp().client.hub;
  const status = useNotifier(circleRelayStatus);
  const isWaiting = useNotifier(isLate);
  if (status === ConnectStatus.open)
    return isWaiting ? { isConnecting: true, words: text('vl_common.loading') } : undefined;
  return status === ConnectStatus.connecting
    ? { isConnecting: true, words: text('vl_home.circle_status_connecting') }
    : { isConnecting: false, words: text('vl_home.circle_status_disconnected') };
}
