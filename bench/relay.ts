import { startPeers } from '../dev/startPeers.ts';

/** Starts the servers on what the folder holds, and tells the relay's address. */
const { relayUrl } = await startPeers({
  directory: process.argv[2],
  mostFrames: Number.POSITIVE_INFINITY,
});
process.send?.(relayUrl);
