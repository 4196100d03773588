import { nameOfError } from '../../platform/nameOfError.ts';
import type { FileServerHelper } from '../../vl_common/files/FileServerHelper.ts';
import { newFileServer } from '../../vl_common/files/FileServerModel.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { addressFault } from './addressFault.ts';
import type { FileServerField, FileServerKind } from './fileServerKinds.ts';

interface TypedServer {
  kind: FileServerKind;
  typed: (field: FileServerField) => string;
  /** Ends the check. */
  signal: AbortSignal;
}

/** What is wrong with each field, in words for people. */
export type FileServerFaults = Partial<Record<FileServerField, string>>;

/** The field in which people can mend a failure of the check. All other failures are shown at the address. */
const fieldsByFailure: Record<string, FileServerField> = {
  NoBucketError: 'bucketName',
  PrivateStorageError: 'bucketName',
  StorageKeysError: 'secretKey',
};

/** Checks the server, and stores it if nothing is wrong. */
export async function addFileServer(
  { client, localized: { text } }: VLApp,
  fileServers: FileServerHelper,
  { kind, typed, signal }: TypedServer,
): Promise<FileServerFaults> {
  const { host, needs } = client;
  const { unsupportedFileServers } = needs.operator;
  const url = typed('url');
  const surroundings = {
    protocol: location.protocol,
    hasTor: host.tor !== undefined,
    unsupportedFileServers,
  };
  const faultOf = (field: FileServerField) => {
    if (field === 'name') return undefined;
    if (field === 'url') return addressFault(url, surroundings);
    return typed(field) ? undefined : 'vl_common.required';
  };
  const faults = kind.fields.flatMap((field) => {
    const fault = faultOf(field);
    return fault ? [[field, text(fault)]] : [];
  });
  if (faults.length) return Object.fromEntries(faults);

  const isKnown = (await fileServers.fetch()).some((server) => server.url === url);
  if (isKnown) return { url: text('vl_usercenter.server_already_exists') };
  const server = newFileServer({
    type: kind.type,
    url,
    name: typed('name') || url,
    accessKey: typed('accessKey'),
    secretKey: typed('secretKey'),
    bucketName: typed('bucketName'),
  });
  try {
    // The code that speaks with file servers is loaded with the first of them.
    const { checkFileServer } = await import('../../vl_common/files/servers/checkFileServer.ts');
    await checkFileServer(server, { httpFetch: needs.httpFetch, signal });
  } catch (error) {
    signal.throwIfAborted();
    return { [fieldsByFailure[nameOfError(error)] ?? 'url']: explainFailure(error, text) };
  }
  signal.throwIfAborted();
  await fileServers.create(server);
  return {};
}
