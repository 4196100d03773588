import { isUnreadable } from '../../nostr/Unreadable.ts';
import { Failure } from '../../platform/Failure.ts';
import type { FileServerHelper } from './FileServerHelper.ts';
import { type FileServerModel, FileServerType, s3ConfigOf } from './FileServerModel.ts';
import type { FileType } from './FileType.ts';
import { isLink } from './servers/isLink.ts';
import { MinioUploader } from './servers/MinioUploader.ts';
import { uploadBlossom } from './servers/uploadBlossom.ts';
import { uploadFileDrop, uploadPomf } from './servers/uploadFileDrop.ts';
import { uploadNip96 } from './servers/uploadNip96.ts';
import type { Uploader, UploadNeeds, UploadOptions } from './UploadNeeds.ts';

/** Brings files to the circle's servers. */
export class UploadUtils {
  constructor(
    private readonly fileServers: FileServerHelper,
    private readonly needs: UploadNeeds,
    /** A host in whose words pomf servers are spoken to, although people add it as another kind. */
    private readonly pomfHost?: string,
  ) {}

  /** Tries one server after the other. Gives the file's link, or fails with what the last server said. */
  async uploadFile(file: File, type: FileType, options?: UploadOptions): Promise<string> {
    let failure = new Error('No file server configured.');
    for (const server of await this.fileServers.currentUploadCandidates()) {
      try {
        return await this.uploadTo(server, file, type, options);
      } catch (error) {
        console.info(`[Upload File] server(${server.url}) upload failed:`, error);
        failure = forPeople(error);
        this.needs.signal.throwIfAborted();
      }
    }
    throw failure;
  }

  private async uploadTo(
    server: FileServerModel,
    file: File,
    type: FileType,
    options?: UploadOptions,
  ): Promise<string> {
    if (server.type === FileServerType.minio) {
      const storage = new MinioUploader(s3ConfigOf(server), this.needs);
      return storage.uploadFile(file, type, options);
    }
    const upload = this.uploaderFor(server);
    const link = await upload(server.url, file, this.needs, options?.onProgress);
    if (!isLink(link)) throw new Error(`${new URL(server.url).host} gives no link to the file`);
    return link;
  }

  private uploaderFor({ type, url }: FileServerModel): Uploader {
    if (type === FileServerType.blossom) return uploadBlossom;
    if (type === FileServerType.filedrop) return uploadFileDrop;
    return this.pomfHost && new URL(url).host.includes(this.pomfHost) ? uploadPomf : uploadNip96;
  }
}

/** How a server has answered wrongly, or why the browser has not reached it, says nothing to them. */
function forPeople(error: unknown): Error {
  if (error instanceof Error && !(error instanceof TypeError || isUnreadable(error))) return error;
  const message = 'Unable to connect to the file storage server.';
  return new Failure('SilentFileServerError', message, { cause: error });
}
