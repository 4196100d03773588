import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { CircleFiles } from './CircleFiles.ts';
import type { FileType } from './FileType.ts';

export interface ChatUpload {
  /** From 0 to 1. */
  readonly progress: ValueNotifier<number>;
  /** While it is on its way, and afterwards. */
  link?: Promise<string> | undefined;
}

interface ChatFile {
  /** Of the picture or video, whatever becomes of its message. No two messages share one. */
  fileId: string;
  file: File;
  type: FileType;
}

/** The files of messages. One that is there already is not uploaded again, and bubbles see how far each one is. */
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
