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
import { roomyFiles } from './roomyFiles.ts';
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

/** Uploads, downloads and keeps a circle's pictures, films and voices. It ends with the stay in the circle. */
export class CircleFiles {
  readonly fileServers: FileServerHelper;
  readonly uploads: UploadUtils;
  /** Uploads by their file's id, for `UploadManager`, which is loaded with the first chat only. */
  readonly chatUploads = new Map<string, ChatUpload>();
  /** The ids of films that have a bubble in their chat already, while they are being made smaller. */
  readonly inTheMaking = new ValueNotifier<ReadonlySet<string>>(new Set());
  readonly imageCache: KnCacheManager;
  /** Loads the code for films with the first film, not with the first screen. */
  readonly films: () => Promise<Films>;
  readonly pictures: Pictures;

  constructor(core: ChatCoreManager, { files, openPicture, serveParts, paths, threads }: Place) {
    const { database, id, needs, signer, work } = core.circle;
    const credentials = new S3Credentials(core);
    let opened: Films | undefined;
    this.fileServers = new FileServerHelper(core, credentials);
    this.uploads = new UploadUtils(
      this.fileServers,
      {
        ...needs,
        signer,
        signal: work.signal,
        sha256Hex: (file) => threads.runAlgorithmTask.sha256Hex(file),
        nip96Servers: new Map(),
      },
      needs.operator.pomfHost,
    );
    const makeRoom = async () => (await this.films()).shelf.makeRoom();
    const roomy = roomyFiles(files, makeRoom);
    const pictureFolder = paths.getCircleImageCachePath(signer.publicKey, id);
    this.imageCache = new KnCacheManager(core, credentials, roomy, pictureFolder);
    database.failure.subscribe(() => {
      if (database.failure.value?.name === 'DiskFullError') makeRoom().catch(console.error);
    });
    this.films = async () => {
      const { Films } = await import('./Films.ts');
      const { FilmShelf } = await import('./FilmShelf.ts');
      const write: Files['write'] = async (path, part) => {
        work.signal.throwIfAborted(); // the folder may be deleted by now, and would come back
        await work.track(roomy.write(path, part));
      };
      const folder = paths.getCircleVideoCachePath(signer.publicKey, id);
      const shelf = new FilmShelf({ ...roomy, write }, folder, () => paths.findVideoCaches());
      opened ??= new Films(this.imageCache, shelf, threads, serveParts);
      return opened;
    };
    this.pictures = new Pictures(this.imageCache, this.films, threads, openPicture, work.signal);
  }

  /** Returns the link under which others see the picture. This device keeps it, and need not download it. */
  async uploadPicture(picture: File): Promise<string> {
    const link = await this.uploads.uploadFile(picture, 'image');
    await this.imageCache.putFile(link, picture);
    return link;
  }
}
