import { isUnreadable } from '../../nostr/Unreadable.ts';
import { Failure } from '../../platform/Failure.ts';
import type { FileServerHelper } from './FileServerHelper.ts';
import type { FileType } from './FileType.ts';
import type { UploadNeeds, UploadOptions } from './UploadNeeds.ts';

/** Brings files to the circle's servers. */
export class UploadUtils {
  constructor(
    private readonly fileServers: FileServerHelper,
    private readonly needs: UploadNeeds,
    /** The host of a server that speaks the pomf protocol, although it is stored as a NIP-96 server. */
    private readonly pomfHost?: string,
  ) {}

  /** Tries one server after the other. Returns the file's link, or fails with what the last server said. */
  async uploadFile(file: File, type: FileType, options?: UploadOptions): Promise<string> {
    let failure = new Error('No file server configured.');
    for (const server of await this.fileServers.currentUploadCandidates()) {
      try {
        // The code for uploads is loaded with the first file, not with the first screen.
        const { uploadTo } = await import('./servers/uploadTo.ts');
        return await uploadTo(server, { file, type, options }, this.needs, this.pomfHost);
      } catch (error) {
        console.info(`[Upload File] server(${server.url}) upload failed:`, error);
        failure = forPeople(error);
        this.needs.signal.throwIfAborted();
      }
    }
    throw failure;
  }
}

/** Replaces errors that people can do nothing with: about connections and unreadable answers. */
function forPeople(error: unknown): Error {
  if (error instanceof Error && !(error instanceof TypeError || isUnreadable(error))) return error;
  const message = 'Unable to connect to the file storage server.';
  return new Failure('SilentFileServerError', message, { cause: error });
}
