import type { AlgorithmTasks } from '../chatcore/common/thread/AlgorithmTasks.ts';
import { decryptPrivateKey, encryptPrivateKey } from '../nostr/worker/keyProtection.ts';

export const algorithmTasks: AlgorithmTasks = {
  encryptPrivateKey: async (...values) => encryptPrivateKey(...values),
  decryptPrivateKey: async (...values) => decryptPrivateKey(...values),
};
