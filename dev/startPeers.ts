import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FileServer } from './files/FileServer.ts';
import { s3Access } from './files/s3Signature.ts';
import { openToAll, readBody, sendJson } from './http.ts';
import { MeshHub } from './MeshHub.ts';
import { secondsNow } from './relay/events.ts';
import { Relay, type RelayOptions } from './relay/Relay.ts';
import { Tenants } from './Tenants.ts';

export interface PeersOptions extends Omit<RelayOptions, 'file' | 'tenants'> {
  /** Any free port when absent. */
  port?: number;
  /** Where everything is kept for the next start. Without it all is gone with `close`. */
  directory?: string;
}

export type Peers = Awaited<ReturnType<typeof startPeers>>;

/** Everything the client talks to, on one port of this machine: relay, hosted circles, file servers, mesh hub. */
export async function startPeers({ directory, port, ...relayOptions }: PeersOptions = {}) {
  // The port comes first: if it is taken, another process works with the same data.
  const server = await listen(port ?? 0);
  const address = server.address() as AddressInfo;
  // Hosted circles are on "localhost", all others on "127.0.0.1": clients tell the two apart by the host's name.
  const hosted = `localhost:${address.port}`;
  const plain = `127.0.0.1:${address.port}`;

  const home = directory ?? mkdtempSync(join(tmpdir(), 'peers-'));
  const files = new FileServer(join(home, 'files'), plain);
  const tenants = new Tenants({
    host: hosted,
    file: join(home, 'tenants.json'),
    clearFiles: (prefix) => files.clear(prefix),
    storageAccess: () => storageAccess(hosted),
  });
  const relay = new Relay({ ...relayOptions, tenants, file: join(home, 'relay.jsonl') });
  const mesh = new MeshHub();

  server.on('request', (request, response) => {
    answer(request, response).catch((error) => {
      if (!response.headersSent) response.writeHead(400, openToAll);
      response.end(String(error));
    });
  });
  server.on('upgrade', (request, socket, head) => {
    const { sockets } = /^\/mesh(\?|$)/.test(request.url ?? '') ? mesh : relay;
    sockets.handleUpgrade(request, socket, head, (accepted) =>
      sockets.emit('connection', accepted, request),
    );
  });

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? '/';
    if (request.headers.accept === 'application/nostr+json') {
      return sendJson(response, 200, relay.information(), 'application/nostr+json');
    }
    if (request.method === 'POST' && path.startsWith('/api/')) {
      const [status, body] = tenants.answer(path, JSON.parse(String(await readBody(request))));
      return sendJson(response, status, body);
    }
    return files.handle(request, response);
  }

  async function close(): Promise<void> {
    relay.drop();
    mesh.close();
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
    if (!directory) rmSync(home, { recursive: true, force: true });
  }

  return {
    relay,
    tenants,
    files,
    close,
    relayUrl: `ws://${plain}`,
    meshUrl: `ws://${plain}/mesh`,
    hostedBase: `http://${hosted}`,
    fileUrl: `http://${plain}`,
  };
}

function listen(port: number): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.once('error', reject).listen(port, '127.0.0.1', () => resolve(server));
  });
}

function storageAccess(host: string): object {
  const { bucket, region, accessKeyId, secretAccessKey } = s3Access;
  return {
    bucket,
    region,
    endpoint_url: `http://${host}`,
    credentials: {
      access_key_id: accessKeyId,
      secret_access_key: secretAccessKey,
      expiration: secondsNow() + 3600,
    },
  };
}
