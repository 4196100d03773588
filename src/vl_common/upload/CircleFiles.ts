import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { Files } from '../../platform/Files.ts';
import type { OpenPicture } from '../../platform/OpenPicture.ts';
import type { AccountPathManager } from '../login/account/AccountPathManager.ts';
import { FileServerHelper } from './FileServerHelper.ts';
import { KnCacheManager } from './KnCacheManager.ts';
import { Pictures } from './Pictures.ts';
import { S3Credentials } from './S3Credentials.ts';
import type { ChatUpload } from './UploadManager.ts';
import { UploadUtils } from './UploadUtils.ts';

interface Place {
  files: Files;
  openPicture: OpenPicture;
  paths: AccountPathManager;
  threads: ThreadPoolManager;
}

/** What people send beside texts: to the circle's servers, and from them. It ends with the stay in the circle. */
export class CircleFiles {
  readonly fileServers: FileServerHelper;
  readonly uploads: UploadUtils;
  /** By the file's id, for `UploadManager`. That comes with the first chat, not with the first screen. */
  readonly chatUploads = new Map<string, ChatUpload>();
  readonly imageCache: KnCacheManager;
  readonly pictures: Pictures;

  constructor(core: ChatCoreManager, { files, openPicture, paths, threads }: Place) {
    const { id, needs, signer, work } = core.circle;
    const credentials = new S3Credentials(core);
    const folder = paths.getCircleImageCachePath(signer.publicKey, id);
    this.fileServers = new FileServerHelper(core, credentials);
    this.uploads = new UploadUtils(
      this.fileServers,
      {
        ...needs,
        signer,
        signal: work.signal,
        sha256Hex: (file) => threads.runAlgorithmTask.sha256Hex(file),
      },
      needs.operator.pomfHost,
    );
    this.imageCache = new KnCacheManager(core, credentials, files, folder);
    this.pictures = new Pictures(this.imageCache, threads, openPicture, work.signal);
  }

  /** Others see the picture under the link that this gives; here it is there at once. */
  async uploadPicture(picture: File): Promise<string> {
    const link = await this.uploads.uploadFile(picture, 'image');
    await this.imageCache.putFile(link, picture);
    return link;
  }
}
