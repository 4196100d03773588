import type { Signed } from '../nostr/verifySignatures.ts';

export type EventTasks = typeof eventTasks;

// Loaded by the first call: a worker that imports WebAssembly at once would miss what is sent to it meanwhile.
const signatures = () => import('../nostr/verifySignatures.ts');

/** What the event worker does for the main thread. */
export const eventTasks = {
  verifySignatures: async (events: Signed[]) => (await signatures()).verifySignatures(events),
};
