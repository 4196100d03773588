import { asList, asObject, asText } from '../../../nostr/checked.ts';
import type { Uploader } from '../UploadNeeds.ts';
import { isLink } from './isLink.ts';
import { sendFile } from './sendFile.ts';

/** For servers that want no signature. The link stands in another place in the answer of each. */
export const uploadFileDrop: Uploader = async (serverUrl, file, needs, onProgress) => {
  const body = new FormData();
  body.append('file', file);
  const url = `${serverUrl.replace(/\/$/, '')}/upload`;
  const answer = await sendFile(url, { method: 'POST', body }, needs, onProgress);
  const link = linkIn(answer);
  const type = Object(answer).mime_type ?? Object(Object(answer).details).mime_type;
  if (typeof type !== 'string' || !URL.canParse(link)) return link;
  const typed = new URL(link);
  typed.searchParams.set('m', type);
  return typed.href;
};

/** Like `uploadFileDrop`, with other names for the fields. */
export const uploadPomf: Uploader = async (serverUrl, file, needs, onProgress) => {
  const body = new FormData();
  body.append('files[]', file);
  const url = new URL('/upload.php', serverUrl).href;
  const answer = asObject(await sendFile(url, { method: 'POST', body }, needs, onProgress));
  return asText(asObject(asList(answer.files)[0]).url);
};

function linkIn(answer: unknown): string {
  if (typeof answer !== 'object' || answer === null) return asText(answer);
  const { url, fileUrl, data } = answer as Record<string, unknown>;
  if ('url' in answer) return asText(url);
  if ('fileUrl' in answer) return asText(fileUrl);
  if (typeof data === 'object' && data !== null) return asText(Reflect.get(data, 'url'));
  return asText(Object.values(answer).find(isLink));
}
