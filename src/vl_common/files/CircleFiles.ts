import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { Files } from '../../platform/Files.ts';
import type { OpenPicture } from '../../platform/OpenPicture.ts';
import type { ServeParts } from '../../platform/PartedFile.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { AccountPathManager } from '../login/account/AccountPathManager.ts';
import { FileServerHelper } from './FileServerHelper.ts';
import type { Films } from './Films.ts';
import { KnCacheManager } from './KnCacheManager.ts';
import { Pictures } from './Pictures.ts';
import { S3Credentials } from './S3Credentials.ts';
import type { ChatUpload } from './UploadManager.ts';
import { UploadUtils } from './UploadUtils.ts';

interface Place {
  files: Files;
  openPicture: OpenPicture;
  serveParts: ServeParts;
  paths: AccountPathManager;
  threads: ThreadPoolManager;
}

/** What people send beside texts: to the circle's servers, and from them. It ends with the stay in the circle. */
export class CircleFiles {
  readonly fileServers: FileServerHelper;
  readonly uploads: UploadUtils;
  /** By the file's id, for `UploadManager`. That comes with the first chat, not with the first screen. */
  readonly chatUploads = new Map<string, ChatUpload>();
  /** By the file's id: what has a place in its chat already, but is not on the disk yet. */
  readonly inTheMaking = new ValueNotifier<ReadonlySet<string>>(new Set());
  readonly imageCache: KnCacheManager;
  /** The code for films comes with the first of them, not with the first screen. */
  readonly films: () => Promise<Films>;
  readonly pictures: Pictures;

  constructor(core: ChatCoreManager, { files, openPicture, serveParts, paths, threads }: Place) {
    const { id, needs, signer, work } = core.circle;
    const credentials = new S3Credentials(core);
    let opened: Films | undefined;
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
    this.films = async () => {
      const { Films } = await import('./Films.ts');
      opened ??= new Films(this.imageCache, threads, serveParts);
      return opened;
    };
    this.pictures = new Pictures(this.imageCache, this.films, threads, openPicture, work.signal);
  }

  /** Gives the link under which others see the picture; here it is there at once. */
  async uploadPicture(picture: File): Promise<string> {
    const link = await this.uploads.uploadFile(picture, 'image');
    await this.imageCache.putFile(link, picture);
    return link;
  }
}
