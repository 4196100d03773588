import type { CoreNeeds } from '../../../chatcore/CoreNeeds.ts';
import { Failure } from '../../../platform/Failure.ts';
import { nameOfError } from '../../../platform/nameOfError.ts';
import { readText } from '../../../platform/readBeginning.ts';
import { type FileServerModel, FileServerType, s3ConfigOf } from '../FileServerModel.ts';
import { addressOf, signed } from './MinioUploader.ts';
import { pullServerAdaptation } from './uploadNip96.ts';
import { whileMoving } from './whileMoving.ts';

interface CheckNeeds extends Pick<CoreNeeds, 'httpFetch'> {
  readonly signal: AbortSignal;
}

type Check = (server: FileServerModel, needs: CheckNeeds) => Promise<void>;

/** Servers without a check are taken as they are. */
const checks: Record<FileServerType, Check | undefined> = {
  [FileServerType.nip96]: checkNip96,
  [FileServerType.blossom]: undefined,
  [FileServerType.minio]: checkStorage,
  [FileServerType.filedrop]: undefined,
};

/** Checks a server that somebody wants to add. Fails with a `Failure` when it cannot be used. */
export async function checkFileServer(server: FileServerModel, needs: CheckNeeds): Promise<void> {
  try {
    await checks[server.type]?.(server, needs);
  } catch (error) {
    if (!isSilence(error)) throw error;
    throw new Failure('UnreachableFileServerError', `${server.url} does not answer`);
  }
}

async function checkNip96({ url }: FileServerModel, needs: CheckNeeds): Promise<void> {
  try {
    await pullServerAdaptation(url, needs);
  } catch (error) {
    if (error instanceof Failure || isSilence(error)) throw error;
    throw new Failure('NoNip96ServerError', `${url} is none`, { cause: error });
  }
}

/** Writes a small file, and reads it back as others will: without keys. */
async function checkStorage(server: FileServerModel, needs: CheckNeeds): Promise<void> {
  const config = s3ConfigOf(server);
  const name = `check-${crypto.randomUUID()}`;
  const ask = async (method: string, body?: string) => {
    const { url, headers } = await signed(config, name, method);
    return request(url, { method, headers, body }, needs);
  };
  const written = await ask('PUT', name);
  if (!written.ok) throw refusal(written);
  const read = await request(addressOf(config, name), { cache: 'no-store' }, needs);
  await ask('DELETE').catch(console.warn);
  if (read.text !== name) throw new Failure('PrivateStorageError', `${read.status} ${read.text}`);
}

type Answer = Pick<Response, 'ok' | 'status'> & { text: string };

function request(url: string, init: RequestInit, needs: CheckNeeds): Promise<Answer> {
  return whileMoving(url, needs.signal, async (signal) => {
    const response = await needs.httpFetch(url, { ...init, signal });
    return { ok: response.ok, status: response.status, text: await readText(response) };
  });
}

function refusal({ status, text }: Answer): Failure {
  const words = `${status} ${text}`;
  const isAboutBucket = status === 404 || /<Code>\w*Bucket/.test(text); // like "InvalidBucketName"
  if (isAboutBucket) return new Failure('NoBucketError', words);
  const isAboutKeys = [400, 401, 403].includes(status);
  return new Failure(isAboutKeys ? 'StorageKeysError' : 'UnreachableFileServerError', words);
}

/** Whether no useful answer has come. Browsers report silence also for a server that refuses other sites. */
function isSilence(error: unknown): boolean {
  const names = ['SilentFileServerError', 'BusyFileServerError'];
  return error instanceof TypeError || names.includes(nameOfError(error));
}
