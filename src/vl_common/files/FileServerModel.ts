import type { S3Config } from '../../chatcore/circle/hosted/S3Config.ts';
import {
  newRecord,
  type RecordWith,
  recordType,
} from '../../chatcore/common/database/recordType.ts';

export const FileServerType = { nip96: 0, blossom: 1, minio: 2, filedrop: 3 } as const;
export type FileServerType = (typeof FileServerType)[keyof typeof FileServerType];

/** A server for the user's files. */
export const FileServerModel = recordType('FileServerModel', 'id', {
  /** 0 for what the user has not added: the operator's servers, and the storage of a hosted circle. */
  id: 'integer',
  /** A `FileServerType`. */
  type: 'integer',
  name: 'text',
  url: 'text',
  /** From here on for S3 only. */
  accessKey: 'text',
  secretKey: 'text',
  bucketName: 'text',
  pathPrefix: 'text?',
  region: 'text',
  sessionToken: 'text?',
  /** In seconds. */
  expiration: 'integer?',
});
type StoredFileServer = RecordWith<typeof FileServerModel.fields>;

export interface FileServerModel extends StoredFileServer {
  readonly type: FileServerType;
}

/** A type that this version does not know reads as `nip96`. */
export function readFileServer(stored: StoredFileServer): FileServerModel {
  const known = Object.values(FileServerType).find((type) => type === stored.type);
  return { ...stored, type: known ?? FileServerType.nip96 };
}

export function newFileServer(
  values: Partial<FileServerModel> & Pick<FileServerModel, 'type' | 'url'>,
): FileServerModel {
  const server = newRecord(FileServerModel, { id: 0, name: new URL(values.url).host, ...values });
  return { ...server, type: values.type };
}

export function s3ConfigOf(server: FileServerModel): S3Config {
  return {
    bucket: server.bucketName,
    region: server.region,
    accessKeyId: server.accessKey,
    secretAccessKey: server.secretKey,
    endpointUrl: server.url,
    pathPrefix: server.pathPrefix,
    sessionToken: server.sessionToken,
    expiration: server.expiration,
  };
}
