import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { FileType } from './FileType.ts';
import type { UploadUtils } from './UploadUtils.ts';

interface ChatUpload {
  /** Of the picture or video, whatever becomes of its message. No two messages share one. */
  fileId: string;
  file: File;
  type: FileType;
}

interface Running {
  progress: ValueNotifier<number>;
  link?: Promise<string> | undefined;
}

/** The files of messages. One that is there already is not uploaded again, and bubbles see how far each one is. */
export class UploadManager {
  private readonly uploads = new Map<string, Running>();

  constructor(private readonly uploadUtils: UploadUtils) {}

  uploadFile({ fileId, file, type }: ChatUpload): Promise<string> {
    const upload = this.uploadOf(fileId);
    const { progress } = upload;
    if (!upload.link) progress.value = 0;
    const onProgress = (share: number) => {
      progress.value = share;
    };
    upload.link ??= this.uploadUtils
      .uploadFile(file, type, { onProgress, isChatFile: true })
      .catch((error) => {
        upload.link = undefined;
        throw error;
      });
    return upload.link;
  }

  /** From 0 to 1. */
  getUploadProgress(fileId: string): ValueNotifier<number> {
    return this.uploadOf(fileId).progress;
  }

  private uploadOf(fileId: string): Running {
    const upload = this.uploads.get(fileId) ?? { progress: new ValueNotifier(0) };
    this.uploads.set(fileId, upload);
    return upload;
  }
}
