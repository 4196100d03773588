import { startPeers } from '../dev/startPeers.ts';

/** Serves what the folder holds, and tells where. */
const { relayUrl } = await startPeers({ directory: process.argv[2] });
process.send?.(relayUrl);
