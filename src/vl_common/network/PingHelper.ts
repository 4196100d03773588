import type { VLHttpOverrides } from './VLHttpOverrides.ts';

const PATIENCE = 2000;

export const PingHelper = {
  /** Whether something at this address opens a WebSocket within two seconds. */
  async reachable(gate: Pick<VLHttpOverrides, 'openSocket'>, url: string): Promise<boolean> {
    const opening = gate.openSocket(url);
    const hasOpened = new Promise<boolean>((resolve) => {
      setTimeout(() => resolve(false), PATIENCE);
      opening.then(
        (socket) => {
          socket.onopen = () => resolve(true);
          socket.onclose = () => resolve(false);
        },
        () => resolve(false),
      );
    });
    return hasOpened.finally(() => {
      opening.then((socket) => socket.close()).catch(() => {});
    });
  },
};
