import { FileServerType } from '../../vl_common/files/FileServerModel.ts';

const server = ['url', 'name'] as const;
const storage = ['url', 'accessKey', 'secretKey', 'bucketName', 'name'] as const;

/** What people type about a server. */
export type FileServerField = (typeof storage)[number];

export interface FileServerKind {
  type: FileServerType;
  label: string;
  title: string;
  /** What the button says while the server is checked. */
  progress: string;
  fields: readonly FileServerField[];
}

/** The kinds of file servers that people can add. */
export const fileServerKinds: readonly FileServerKind[] = [
  {
    type: FileServerType.nip96,
    label: 'NIP-96',
    title: 'vl_usercenter.add_nip96_server',
    progress: 'vl_usercenter.validating_nip96_server',
    fields: server,
  },
  {
    type: FileServerType.blossom,
    label: 'Blossom',
    title: 'vl_usercenter.add_blossom_server',
    progress: 'vl_usercenter.validating_blossom_server',
    fields: server,
  },
  {
    type: FileServerType.minio,
    label: 'MinIO',
    title: 'vl_usercenter.add_minio_server',
    progress: 'vl_usercenter.validating_minio_server',
    fields: storage,
  },
];
