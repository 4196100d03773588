import type { AlgorithmTasks } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { decryptFile, encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { decryptPrivateKey, encryptPrivateKey } from '../../nostr/worker/keyProtection.ts';
import { handOver } from '../../platform/threads/remote.ts';
import { reducePhoto } from '../../vl_common/files/reducePhoto.ts';
import { drawPicture, reducePicture } from '../../vl_common/files/reducePicture.ts';
import { sha256Hex } from '../../vl_common/files/sha256Hex.ts';

export const algorithmTasks: AlgorithmTasks = {
  encryptPrivateKey: async (...values) => encryptPrivateKey(...values),
  decryptPrivateKey: async (...values) => decryptPrivateKey(...values),
  encryptFile,
  decryptFile,
  sha256Hex,
  reducePicture,
  drawPicture: async (...values) => handOver(await drawPicture(...values)),
  reducePhoto,
  async lookAtFilm(film) {
    const { lookAtFilm } = await import('../../platform/browser/lookAtFilm.ts');
    return lookAtFilm(film);
  },
  async lookAtParts(size, read) {
    const { lookAtParts } = await import('../../platform/browser/lookAtFilm.ts');
    return lookAtParts(size, read);
  },
  async reduceFilm(film, onProgress) {
    const { reduceFilm } = await import('../../platform/browser/reduceFilm.ts');
    return reduceFilm(film, onProgress);
  },
  async readQrCode(picture) {
    // This code is large, and most people never scan anything.
    const { readQrCode } = await import('../../platform/browser/readQrCode.ts');
    return readQrCode(picture);
  },
};
