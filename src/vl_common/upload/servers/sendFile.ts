import type { HttpUpload } from '../../../platform/Connections.ts';
import type { OnProgress, UploadNeeds } from '../UploadNeeds.ts';

const LONGEST_STANDSTILL = 60_000;

/** Gives what the server answers, as JSON when it is some. Fails when nothing has moved for a minute. */
export async function sendFile(
  url: string,
  upload: Pick<HttpUpload, 'method' | 'headers' | 'body'>,
  { httpUpload, signal }: Pick<UploadNeeds, 'httpUpload' | 'signal'>,
  onProgress: OnProgress = () => {},
): Promise<unknown> {
  const standstill = new AbortController();
  const giveUp = () => standstill.abort(new Error(`${new URL(url).host} does not answer`));
  let timer = setTimeout(giveUp, LONGEST_STANDSTILL);
  try {
    const response = await httpUpload(url, {
      ...upload,
      signal: AbortSignal.any([signal, standstill.signal]),
      onProgress(share) {
        clearTimeout(timer);
        timer = setTimeout(giveUp, LONGEST_STANDSTILL);
        onProgress(share);
      },
    });
    const answer = parse(await response.text());
    if (response.ok) return answer;
    throw new Error(messageIn(answer) || `${new URL(url).host} answers with ${response.status}`);
  } finally {
    clearTimeout(timer);
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function messageIn(answer: unknown): string {
  if (typeof answer === 'string') return answer.startsWith('<') ? '' : answer.slice(0, 200);
  const { message } = Object(answer);
  return typeof message === 'string' ? message : '';
}
