import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { FileType } from './FileType.ts';
import type { UploadUtils } from './UploadUtils.ts';

interface ChatUpload {
  /** Of the picture or video, whatever becomes of its message. */
  fileId: string;
  /** Whom it is for. */
  ownerKey: string;
  file: File;
  type: FileType;
  /** With what the file is locked. */
  encryptedKey?: string;
  encryptedNonce?: string;
}

interface Running {
  progress: ValueNotifier<number>;
  link?: Promise<string>;
}

/** The files of messages. One that is there already is not uploaded again, and bubbles see how far each one is. */
export class UploadManager {
  private readonly uploads = new Map<string, Running>();

  constructor(private readonly uploadUtils: UploadUtils) {}

  uploadFile({ file, type, encryptedKey, encryptedNonce, ...whose }: ChatUpload): Promise<string> {
    const progress = this.getUploadProgress(whose);
    // Locked with another key it is another file.
    const id = [whose.fileId, whose.ownerKey, encryptedKey, encryptedNonce].join(' ');
    const upload = this.uploads.get(id) ?? { progress };
    this.uploads.set(id, upload);
    if (!upload.link) progress.value = 0;
    const onProgress = (share: number) => {
      progress.value = share;
    };
    upload.link ??= this.uploadUtils
      .uploadFile(file, type, { onProgress, isChatFile: true })
      .catch((error) => {
        this.uploads.delete(id);
        throw error;
      });
    return upload.link;
  }

  /** From 0 to 1. */
  getUploadProgress({ fileId, ownerKey }: Pick<ChatUpload, 'fileId' | 'ownerKey'>) {
    const id = `${fileId} ${ownerKey}`;
    const known = this.uploads.get(id) ?? { progress: new ValueNotifier(0) };
    this.uploads.set(id, known);
    return known.progress;
  }
}
