import { type FileServerModel, FileServerType, s3ConfigOf } from '../FileServerModel.ts';
import type { FileType } from '../FileType.ts';
import type { Uploader, UploadNeeds, UploadOptions } from '../UploadNeeds.ts';
import { isLink } from './isLink.ts';
import { addressOf, MinioUploader } from './MinioUploader.ts';
import { uploadBlossom } from './uploadBlossom.ts';
import { uploadFileDrop, uploadPomf } from './uploadFileDrop.ts';
import { uploadNip96 } from './uploadNip96.ts';

/** How files get to each type of server. `MinioUploader` is for storage, which needs keys. */
const uploaders: Record<Exclude<FileServerType, typeof FileServerType.minio>, Uploader> = {
  [FileServerType.nip96]: uploadNip96,
  [FileServerType.blossom]: uploadBlossom,
  [FileServerType.filedrop]: uploadFileDrop,
};

/** Returns the file's link. */
export async function uploadTo(
  server: FileServerModel,
  { file, type, options }: { file: File; type: FileType; options?: UploadOptions | undefined },
  needs: UploadNeeds,
  pomfHost: string | undefined,
): Promise<string> {
  const { type: serverType, url } = server;
  if (serverType === FileServerType.minio) {
    const storage = new MinioUploader(s3ConfigOf(server), needs);
    const key = await storage.uploadFile(file, type, options);
    // A link with `s3://` is for members of a hosted circle: they have the keys to its storage.
    return server.id ? addressOf(s3ConfigOf(server), key) : `s3://${server.bucketName}/${key}`;
  }
  const { host } = new URL(url);
  // Pomf servers are stored as `nip96`, too: only their host tells them apart.
  const isPomf = serverType === FileServerType.nip96 && pomfHost && host.includes(pomfHost);
  const upload = isPomf ? uploadPomf : uploaders[serverType];
  const link = await upload(url, file, needs, options?.onProgress);
  if (!isLink(link)) throw new Error(`${host} gives no link to the file`);
  return link;
}
