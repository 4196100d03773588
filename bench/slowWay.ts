import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** The way to a server that is far away: whatever goes there or comes back takes half of `delay`, in milliseconds. */
export async function slowWay(address: string, delay: number) {
  const { hostname, port } = new URL(address);
  const server = createServer((near) => {
    const far = connect(Number(port), hostname);
    pass(near, far);
    pass(far, near);
  });

  function pass(from: Socket, to: Socket): void {
    from.on('data', (data) => setTimeout(() => to.write(data), delay / 2));
    from.on('close', () => to.destroy());
    from.on('error', () => {});
  }

  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const slow = new URL(address);
  slow.port = String((server.address() as AddressInfo).port);
  return { address: slow.href, close: () => server.close() };
}
