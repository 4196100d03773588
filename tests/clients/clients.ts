import { test as base, type TestContext } from 'vitest';
import WebSocket from 'ws';
import { type Peers, startPeers } from '../../dev/startPeers.ts';
import { Client } from '../../src/app/Client.ts';
import type { Host } from '../../src/app/Host.ts';
import { storageTasks } from '../../src/app/storageTasks.ts';
import { tasks } from '../../src/nostr/worker/tasks.ts';
import { offer, reach } from '../../src/platform/remote.ts';
import { sqliteStore } from '../../src/platform/sqliteStore.ts';

/** Each test names the people it needs: clients in this process, each on a device of its own. */
export const test = base.extend<{ peers: Peers; ann: Client; bob: Client }>({
  peers: servePeers,
  ann: openClient,
  bob: openClient,
});

async function servePeers(
  { task: _task }: TestContext,
  use: (peers: Peers) => Promise<void>,
): Promise<void> {
  const peers = await startPeers();
  await use(peers);
  await peers.close();
}

async function openClient(
  { peers }: { peers: Peers },
  use: (client: Client) => Promise<void>,
): Promise<void> {
  await use(new Client(newDevice(), peers.relayUrl));
}

/** There are no workers here, but the same ports: what could not reach a worker fails in these tests too. */
function newDevice(): Host {
  const { openDatabase, openStorage } = throughPort(storageTasks(sqliteStore('')));
  return {
    openDatabase,
    openStorage,
    nostr: throughPort(tasks),
    openSocket,
    httpFetch: fetch,
  };
}

function throughPort<Tasks>(tasks: Tasks): Tasks {
  const { port1, port2 } = new MessageChannel();
  offer(tasks, port1);
  return reach(port2);
}

async function openSocket(url: string): Promise<globalThis.WebSocket> {
  const socket = new WebSocket(url);
  socket.on('error', () => {}); // a browser's socket only closes
  return socket as unknown as globalThis.WebSocket;
}
