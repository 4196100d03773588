import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { CircleFiles } from './CircleFiles.ts';
import type { FileType } from './FileType.ts';

export interface ChatUpload {
  /** From 0 to 1. */
  readonly progress: ValueNotifier<number>;
  /** Set when the upload begins. After a failure it is empty again. */
  link?: Promise<string> | undefined;
}

interface ChatFile {
  /** Stays the same when the message changes. No two messages share one. */
  fileId: string;
  file: File;
  type: FileType;
}

/** Uploads the files of messages, each of them once, and tells their bubbles how far it is. */
export const UploadManager = {
  uploadFile(files: CircleFiles, { fileId, file, type }: ChatFile): Promise<string> {
    const upload = uploadOf(fileId, files);
    const { progress } = upload;
    if (!upload.link) progress.value = 0;
    const onProgress = (share: number) => {
      progress.value = share;
    };
    upload.link ??= files.uploads
      .uploadFile(file, type, { onProgress, isChatFile: true })
      .catch((error) => {
        upload.link = undefined;
        throw error;
      });
    return upload.link;
  },

  getUploadProgress: (files: CircleFiles, fileId: string) => uploadOf(fileId, files).progress,
};

function uploadOf(fileId: string, { chatUploads }: CircleFiles): ChatUpload {
  const upload = chatUploads.get(fileId) ?? { progress: new ValueNotifier(0) };
  chatUploads.set(fileId, upload);
  return upload;
}
