import { BluetoothMeshService } from '../mesh/bluetooth/BluetoothMeshService.ts';
import type { BluetoothHost } from '../platform/BluetoothHost.ts';
import { HubRadio } from '../platform/browser/HubRadio.ts';
import type { MeshRadio } from '../platform/MeshRadio.ts';

/** Reaches people nearby over the phone's Bluetooth, or over the hub at this address. */
export function openRadio(
  way: BluetoothHost | string,
  openSocket: (url: string) => Promise<WebSocket>,
): MeshRadio {
  return typeof way === 'string' ? new HubRadio(way, openSocket) : new BluetoothMeshService(way);
}
