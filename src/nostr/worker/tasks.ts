import { bytesToHex } from '@noble/hashes/utils.js';
import type { NostrTasks } from '../NostrTasks.ts';
import { openGiftWraps, wrapEvent } from './giftWraps.ts';
import { isValid } from './isValid.ts';
import { Nip4 } from './Nip4.ts';
import { Nip44 } from './Nip44.ts';
import { readFrames } from './readFrames.ts';
import { getPublicKey, sign } from './secp256k1.ts';

export const tasks: NostrTasks = {
  readFrames: async (frames) => readFrames(frames),
  isValid: async (event) => isValid(event),
  shareSecret: async (...keys) => bytesToHex(Nip44.shareSecret(...keys)),
  getPublicKey: async (privateKey) => getPublicKey(privateKey),
  signEvent: async (event, privateKey) => ({ ...event, sig: sign(event.id, privateKey) }),
  encryptNip04: async (...values) => Nip4.encrypt(...values),
  decryptNip04: async (...values) => Nip4.decrypt(...values),
  encryptNip44: async (...values) => Nip44.encrypt(...values),
  decryptNip44: async (...values) => Nip44.decrypt(...values),
  wrapEvent: async (...values) => wrapEvent(...values),
  openGiftWraps,
};
