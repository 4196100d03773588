import WebSocket from 'ws';
import type { Host } from '../../src/app/Host.ts';
import { storageTasks } from '../../src/app/storageTasks.ts';
import { tasks } from '../../src/nostr/worker/tasks.ts';
import { offer, reach } from '../../src/platform/remote.ts';
import { sqliteStore } from '../../src/platform/sqliteStore.ts';

/** There are no workers here, but the same ports: what could not reach a worker fails in these tests too. */
export function newDevice(): Host {
  return {
    nostr: throughPort(tasks),
    storage: throughPort(storageTasks(sqliteStore(''))),
    connections: { openSocket, httpFetch: fetch },
  };
}

function throughPort<Tasks>(tasks: Tasks): Tasks {
  const { port1, port2 } = new MessageChannel();
  offer(tasks, port1);
  return reach(port2);
}

function openSocket(url: string): globalThis.WebSocket {
  const socket = new WebSocket(url);
  socket.on('error', () => {}); // a browser's socket only closes
  return socket as unknown as globalThis.WebSocket;
}
