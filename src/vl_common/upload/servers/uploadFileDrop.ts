import { asList, asObject, asText } from '../../../nostr/checked.ts';
import type { Uploader } from '../UploadNeeds.ts';
import { sendFile } from './sendFile.ts';

/** Servers that ask nobody for anything. Each words its answer in its own way. */
export const uploadFileDrop: Uploader = async (serverUrl, file, needs, onProgress) => {
  const body = new FormData();
  body.append('file', file);
  const url = `${serverUrl.replace(/\/$/, '')}/upload`;
  const answer = await sendFile(url, { method: 'POST', body }, needs, onProgress);
  const link = linkIn(answer);
  const type = Object(answer).mime_type ?? Object(Object(answer).details).mime_type;
  if (!link) throw new Error(`${new URL(url).host} gives no link to the file`);
  if (typeof type !== 'string' || !URL.canParse(link)) return link;
  const typed = new URL(link);
  typed.searchParams.set('m', type);
  return typed.href;
};

/** The same with other names. */
export const uploadPomf: Uploader = async (serverUrl, file, needs, onProgress) => {
  const body = new FormData();
  body.append('files[]', file);
  const url = new URL('/upload.php', serverUrl).href;
  const answer = asObject(await sendFile(url, { method: 'POST', body }, needs, onProgress));
  return asText(asObject(asList(answer.files)[0]).url);
};

function linkIn(answer: unknown): string | undefined {
  if (typeof answer !== 'object' || answer === null) return isLink(answer) ? answer : undefined;
  const { url, fileUrl, data } = answer as Record<string, unknown>;
  const named = url ?? fileUrl ?? Object(data).url;
  return isLink(named) ? named : Object.values(answer).find(isLink);
}

function isLink(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\//.test(value);
}
