import type { Signed } from '../nostr/verifySignatures.ts';
import { offer } from '../platform/remote.ts';

// Loaded by the first call: a worker that imports WebAssembly at once would miss what is sent to it meanwhile.
const signatures = () => import('../nostr/verifySignatures.ts');

offer(async (events: Signed[]) => (await signatures()).verifySignatures(events));
