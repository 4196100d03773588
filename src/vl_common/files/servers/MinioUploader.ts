import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { AwsClient } from 'aws4fetch';
import { S3Config } from '../../../chatcore/circle/hosted/S3Config.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { FileType } from '../FileType.ts';
import type { UploadNeeds, UploadOptions } from '../UploadNeeds.ts';
import { sendFile } from './sendFile.ts';
import { whileMoving } from './whileMoving.ts';

const SEVEN_DAYS = 604_800;
const CHAT_TAG =
  '<Tagging><TagSet><Tag><Key>FileType</Key><Value>chat</Value></Tag></TagSet></Tagging>';

/** Uploads files to a bucket of S3-compatible storage. It is loaded with the first file, not with the first screen. */
export class MinioUploader {
  constructor(
    private readonly config: S3Config,
    private readonly needs: Omit<UploadNeeds, 'signer'>,
  ) {}

  /** Returns the file's key in the bucket. The same content is stored once. */
  async uploadFile(
    file: File,
    type: FileType,
    { onProgress, isChatFile }: UploadOptions = {},
  ): Promise<string> {
    const prefix = this.config.pathPrefix?.replace(/\/?$/, '/') ?? '';
    const extension = /\.([a-z0-9]+)$/i.exec(file.name)?.[0] ?? '';
    const key = `${prefix === '/' ? '' : prefix}${folders[type]}/${await this.needs.sha256Hex(file)}${extension}`;
    if (!(await this.isThere(key))) {
      const { url, headers } = await signed(this.config, key, 'PUT', {
        'Content-Type': file.type || 'application/octet-stream',
      });
      await sendFile(url, { method: 'PUT', headers, body: file }, this.needs, onProgress);
      if (isChatFile) await this.markAsChatFile(key).catch(console.warn);
    }
    onProgress?.(1); // also when the file was there already
    return key;
  }

  private async markAsChatFile(key: string): Promise<void> {
    const body = new Blob([CHAT_TAG], { type: 'application/xml' });
    const hash = base64.encode(sha256(utf8ToBytes(CHAT_TAG)));
    const { url, headers } = await signed(this.config, `${key}?tagging`, 'PUT', {
      'Content-Type': body.type,
      'x-amz-checksum-sha256': hash,
    });
    await sendFile(url, { method: 'PUT', headers, body }, this.needs);
  }

  private async isThere(key: string): Promise<boolean> {
    const { url, headers } = await signed(this.config, key, 'HEAD');
    const { httpFetch, signal } = this.needs;
    const asking = whileMoving(url, signal, (ending) =>
      httpFetch(url, { method: 'HEAD', headers, signal: ending }),
    );
    return (await asking.catch(() => undefined))?.ok ?? false;
  }
}

/** Returns the address and the headers of a signed request for an object. */
export async function signed(
  config: S3Config,
  key: string,
  method: string,
  headers: Record<string, string> = {},
) {
  const request = await s3Client(config).sign(addressOf(config, key), { method, headers });
  const { host, ...sent } = Object.fromEntries(request.headers);
  return { url: request.url, headers: sent };
}

/** Returns a link with which everybody can open the file for a while. */
export async function getPresignedUrl(config: S3Config, key: string): Promise<string> {
  const url = new URL(addressOf(config, key));
  url.searchParams.set('X-Amz-Expires', String(calculateMaxExpiration(config)));
  const client = s3Client(config);
  return (await client.sign(url, { aws: { signQuery: true } })).url;
}

/** Returns an object's address. If the bucket is public, everybody can open it. */
export function addressOf(config: S3Config, key: string): string {
  const server = S3Config.getS3FileServerUrl(config).replace(/\/$/, '');
  return new URL(`${server}/${config.bucket}/${key}`).href;
}

/** In seconds. A link ends no later than the credentials that have signed it. */
function calculateMaxExpiration({ expiration }: S3Config): number {
  if (!expiration) return SEVEN_DAYS;
  const left = Math.floor((expiration - currentUnixTimestampSeconds()) * 0.9);
  if (left <= 0) throw new Error('The access to the files of this circle has run out');
  return Math.min(left, SEVEN_DAYS);
}

/** Signs requests, and links. Without a region it finds the one in the address. */
export function s3Client(config: Omit<S3Config, 'bucket'>): AwsClient {
  const { accessKeyId, secretAccessKey, sessionToken, region } = config;
  return new AwsClient({ accessKeyId, secretAccessKey, sessionToken, region, service: 's3' });
}

const folders: Record<FileType, string> = { image: 'images', voice: 'voice', video: 'video' };

/** Returns nothing when the text is no such link. No ".." in it leads to another bucket. */
export function parseS3Url(text: string): { bucket: string; objectName: string } | undefined {
  const [, bucket, path] = /^s3:\/\/([^/]+)(\/.+)$/.exec(text) ?? [];
  const objectName = path && new URL(`http://bucket${path}`).pathname.slice(1);
  return bucket && objectName ? { bucket, objectName } : undefined;
}
