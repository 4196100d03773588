/** https://github.com/nostr-protocol/nips/blob/master/96.md */
import { asList, asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { HTTP_AUTHORISATION } from '../../../nostr/signedKinds.ts';
import { readText } from '../../../platform/readBeginning.ts';
import type { Nip96ServerAdaptation, Uploader, UploadNeeds } from '../UploadNeeds.ts';
import { asRefusal } from './asRefusal.ts';
import { authorisation } from './authorisation.ts';
import { sendFile } from './sendFile.ts';
import { whileMoving } from './whileMoving.ts';

export const uploadNip96: Uploader = async (serverUrl, file, needs, onProgress) => {
  const { nip96Servers } = needs;
  const server = nip96Servers.get(serverUrl) ?? (await pullServerAdaptation(serverUrl, needs));
  nip96Servers.delete(serverUrl); // until it has taken the file: it may have moved
  const { apiUrl, isSigned } = server;
  const tags = [
    ['u', apiUrl],
    ['method', 'POST'],
    ['payload', await needs.sha256Hex(file)],
  ];
  const headers = isSigned
    ? await authorisation({ kind: HTTP_AUTHORISATION, tags }, needs.signer)
    : {};
  const body = new FormData();
  body.append('file', file);
  const answer = asObject(
    await sendFile(apiUrl, { method: 'POST', headers, body }, needs, onProgress),
  );
  if (answer.status !== 'success') throw new Error('The file server has not taken the file');
  nip96Servers.set(serverUrl, server);
  const described = asList(asObject(answer.nip94_event).tags).map(asList);
  return asText(described.find(([name]) => name === 'url')?.[1]);
};

/** Asks the server where it takes files. Fails when it is no NIP-96 server. */
export async function pullServerAdaptation(
  serverUrl: string,
  { httpFetch, signal }: Pick<UploadNeeds, 'httpFetch' | 'signal'>,
): Promise<Nip96ServerAdaptation> {
  const url = new URL('/.well-known/nostr/nip96.json', serverUrl).href;
  const answer = await whileMoving(url, signal, async (ending) => {
    const response = await httpFetch(url, { signal: ending });
    if (!response.ok) throw asRefusal(response.status, new Error('This is no NIP-96 server'));
    return parseJson(await readText(response));
  });
  const { api_url, plans } = asObject(answer);
  const free = Object(Object(plans).free);
  return { apiUrl: asText(api_url), isSigned: free.is_nip98_required === true };
}
