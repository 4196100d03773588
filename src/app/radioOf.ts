import type { Operator } from '../chatcore/common/config/Operator.ts';
import type { BluetoothHost } from '../platform/BluetoothHost.ts';
import type { MeshRadio } from '../platform/MeshRadio.ts';

/** How this device reaches people nearby. Nothing where it cannot. */
export function radioOf(
  bluetooth: BluetoothHost | undefined,
  { meshHubUrl }: Operator,
  openSocket: (url: string) => Promise<WebSocket>,
): (() => Promise<MeshRadio>) | undefined {
  if (bluetooth)
    return async () => {
      const { BluetoothMeshService } = await import('../mesh/bluetooth/BluetoothMeshService.ts');
      return new BluetoothMeshService(bluetooth);
    };
  if (meshHubUrl)
    return async () => {
      const { HubRadio } = await import('../platform/browser/HubRadio.ts');
      return new HubRadio(meshHubUrl, openSocket);
    };
}
