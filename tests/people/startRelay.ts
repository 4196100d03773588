import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type PeersOptions, startPeers } from '../../dev/startPeers.ts';

/** Starts a relay that a test can turn off for a while. It keeps what it has. */
export async function startRelay(relayOptions: PeersOptions = {}) {
  const directory = mkdtempSync(join(tmpdir(), 'relay-'));
  // All phones call from the same address.
  const options = { mostFrames: Number.POSITIVE_INFINITY, ...relayOptions, directory };
  let peers = await startPeers(options);
  onTestFinished(async () => {
    await peers.close();
    rmSync(directory, { recursive: true });
  });
  const { relayUrl: url } = peers;
  return {
    url,
    goAway: () => peers.close(),
    comeBack: async () => {
      peers = await startPeers({ ...options, port: Number(new URL(url).port) });
    },
  };
}
