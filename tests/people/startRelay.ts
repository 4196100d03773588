import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startPeers } from '../../dev/startPeers.ts';

/** Starts a relay that a test can turn off for a while. It keeps what it has. */
export async function startRelay() {
  const directory = mkdtempSync(join(tmpdir(), 'relay-'));
  let peers = await startPeers({ directory });
  onTestFinished(async () => {
    await peers.close();
    rmSync(directory, { recursive: true });
  });
  const { relayUrl: url } = peers;
  return {
    url,
    goAway: () => peers.close(),
    comeBack: async () => {
      peers = await startPeers({ directory, port: Number(new URL(url).port) });
    },
  };
}
