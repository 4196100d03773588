import type { AlgorithmTasks } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { decryptFile, encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { decryptPrivateKey, encryptPrivateKey } from '../../nostr/worker/keyProtection.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { handOver } from '../../platform/threads/remote.ts';
import { reducePhoto } from '../../vl_common/files/reducePhoto.ts';
import { drawPicture, drawWithin, reducePicture } from '../../vl_common/files/reducePicture.ts';
import { sha256Hex } from '../../vl_common/files/sha256Hex.ts';

/** One picture after the other: a photo of twelve megapixels takes fifty megabytes until it is drawn. */
const inTurn = oneAfterTheOther();

export const algorithmTasks: AlgorithmTasks = {
  encryptPrivateKey: async (...values) => encryptPrivateKey(...values),
  decryptPrivateKey: async (...values) => decryptPrivateKey(...values),
  encryptFile,
  decryptFile,
  sha256Hex,
  reducePicture: (...values) => inTurn(() => reducePicture(...values)),
  drawWithin: (...values) => inTurn(() => drawWithin(...values)),
  drawPicture: async (...values) => handOver(await inTurn(() => drawPicture(...values))),
  reducePhoto: (photo) => inTurn(() => reducePhoto(photo)),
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
