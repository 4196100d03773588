import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { S3Config } from '../../chatcore/circle/hosted/S3Config.ts';
import { put, remove } from '../../chatcore/common/database/recordType.ts';
import {
  FileServerModel,
  FileServerType,
  newFileServer,
  readFileServer,
} from './FileServerModel.ts';
import type { S3Credentials } from './S3Credentials.ts';

/** Knows the file servers of a circle. */
export class FileServerHelper {
  constructor(
    private readonly core: ChatCoreManager,
    private readonly credentials: S3Credentials,
  ) {}

  /** The servers that the user has added. */
  async fetch(): Promise<FileServerModel[]> {
    return (await this.core.circle.database.find(FileServerModel)).map(readFileServer);
  }

  async create(server: FileServerModel): Promise<void> {
    await this.core.circle.database.write(put(FileServerModel, server));
  }

  async delete(id: number): Promise<void> {
    await this.core.circle.database.write(remove(FileServerModel, 'WHERE id = ?', [id]));
  }

  /** Sends uploads to this server from now on, or to the standard ones if `url` is empty. */
  async choose(url: string): Promise<void> {
    const chosen = (await this.fetch()).find((server) => server.url === url);
    const isStorageChosen = chosen?.type === FileServerType.minio;
    this.core.circleConfig.saveConfig({ selectedFileServerUrl: url, isStorageChosen });
  }

  /** Returns the servers for an upload, in the order in which they are tried. There is always one. */
  async currentUploadCandidates(): Promise<FileServerModel[]> {
    const { circleConfig } = this.core;
    const { selectedFileServerUrl } = circleConfig.current.value;
    if (selectedFileServerUrl) {
      const selected = (await this.fetch()).find(({ url }) => url === selectedFileServerUrl);
      if (selected) return [selected];
      circleConfig.saveConfig({ selectedFileServerUrl: '' });
    }
    const { type, url } = this.core.circle.needs.operator.fileServer;
    const standard = newFileServer({ type: FileServerType[type], url });
    const own = await this.getCircleFileServerForDisplay().catch((error) => {
      console.warn('Failed to load S3 config for current circle:', error);
    });
    return own ? [own, standard] : [standard];
  }

  /** The hosted circle's own storage. */
  async getCircleFileServerForDisplay(): Promise<FileServerModel | undefined> {
    const config = await this.credentials.current();
    if (!config) return undefined;
    const circle = await this.core.accountCircle.getCircle();
    return newFileServer({
      type: FileServerType.minio,
      url: S3Config.getS3FileServerUrl(config),
      name: circle?.tenantName || circle?.name || '',
      accessKey: config.accessKeyId,
      secretKey: config.secretAccessKey,
      bucketName: config.bucket,
      pathPrefix: config.pathPrefix,
      region: config.region,
      sessionToken: config.sessionToken,
      expiration: config.expiration,
    });
  }
}
