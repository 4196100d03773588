/** `npm start`: the app and everything it talks to, on this machine only. */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { serveBuilt, serveSource } from './serveApp.ts';
import { startPeers } from './startPeers.ts';

const HOSTED_CIRCLE = 'demo';
const INVITATION_CODE = 'welcome';

const {
  PORT = '5173',
  PEERS_PORT = '7447',
  // By port, since two processes on one folder would undo each other's changes.
  DATA = `.dev/data/${PEERS_PORT}`,
  RELAY_LOG,
} = process.env;
const port = Number(PORT);
const peersPort = Number(PEERS_PORT);

process.once('SIGINT', () => process.exit());

try {
  for (const wanted of [peersPort, port]) await refuseTaken(wanted);
  const peers = await startPeers({
    port: peersPort,
    directory: DATA,
    log: RELAY_LOG ? (line) => console.log('relay', line) : undefined,
  });
  if (!peers.tenants.all.size) {
    peers.tenants.create(HOSTED_CIRCLE, { name: 'Demo', invitationCode: INVITATION_CODE });
  }
  if (process.argv.includes('--built')) await serveBuilt(peers, port, 'dist');
  else await serveSource(peers, port);

  const hostedRelay = `${peers.hostedBase.replace('http', 'ws')}/${HOSTED_CIRCLE}`;
  const invitation = new URLSearchParams({ code: INVITATION_CODE, relay: hostedRelay });
  console.log(`
  Me      http://me.localhost:${port}
  Friend  http://friend.localhost:${port}

  Each name has a storage of its own, so two people fit into one browser,
  and with any other name, like http://third.localhost:${port}, a third.

  What to type to join a circle:
  ${peers.relayUrl}
  sovna://invite?${invitation}

  Ctrl-C ends all of it.
`);
} catch (error) {
  console.error(sentenceFor(error as Error & { code?: string; port?: number }));
  process.exit(1);
}

/** Browsers look for `localhost` at `::1` first, where another program would answer instead of this one. */
async function refuseTaken(wanted: number): Promise<void> {
  const probe = createServer().listen(wanted, '::1');
  await once(probe, 'listening').catch((error) => {
    if (error.code === 'EADDRINUSE') throw error; // other errors mean that this machine has no such address
  });
  probe.close();
}

function sentenceFor(error: Error & { code?: string; port?: number }): string {
  const { message, stack } = error;
  const takenPort =
    error.code === 'EADDRINUSE' ? error.port : /Port (\d+) is already/.exec(message)?.[1];
  if (takenPort) return `Port ${takenPort} is in use. Does Sovna already run in another window?`;
  return stack ?? message;
}
