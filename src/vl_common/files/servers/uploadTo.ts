import { type FileServerModel, FileServerType, s3ConfigOf } from '../FileServerModel.ts';
import type { FileType } from '../FileType.ts';
import type { Uploader, UploadNeeds, UploadOptions } from '../UploadNeeds.ts';
import { isLink } from './isLink.ts';
import { addressOf, MinioUploader } from './MinioUploader.ts';
import { uploadBlossom } from './uploadBlossom.ts';
import { uploadFileDrop, uploadPomf } from './uploadFileDrop.ts';
import { uploadNip96 } from './uploadNip96.ts';

/** Speaks with each kind of server in its own way. Gives the file's link. */
export async function uploadTo(
  server: FileServerModel,
  { file, type, options }: { file: File; type: FileType; options?: UploadOptions | undefined },
  needs: UploadNeeds,
  pomfHost: string | undefined,
): Promise<string> {
  if (server.type === FileServerType.minio) {
    const storage = new MinioUploader(s3ConfigOf(server), needs);
    const key = await storage.uploadFile(file, type, options);
    // Only members of a hosted circle get keys, for its own storage.
    return server.id ? addressOf(s3ConfigOf(server), key) : `s3://${server.bucketName}/${key}`;
  }
  const upload = uploaderFor(server, pomfHost);
  const link = await upload(server.url, file, needs, options?.onProgress);
  if (!isLink(link)) throw new Error(`${new URL(server.url).host} gives no link to the file`);
  return link;
}

function uploaderFor({ type, url }: FileServerModel, pomfHost: string | undefined): Uploader {
  if (type === FileServerType.blossom) return uploadBlossom;
  if (type === FileServerType.filedrop) return uploadFileDrop;
  return pomfHost && new URL(url).host.includes(pomfHost) ? uploadPomf : uploadNip96;
}
