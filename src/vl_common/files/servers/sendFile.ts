import type { HttpUpload } from '../../../platform/Connections.ts';
import { Failure } from '../../../platform/Failure.ts';
import { readText } from '../../../platform/readBeginning.ts';
import type { OnProgress, UploadNeeds } from '../UploadNeeds.ts';
import { asRefusal } from './asRefusal.ts';
import { whileMoving } from './whileMoving.ts';

/** Returns the server's answer, which is parsed if it is JSON. Fails when nothing has moved for a minute. */
export async function sendFile(
  url: string,
  upload: Pick<HttpUpload, 'method' | 'headers' | 'body'>,
  { httpUpload, signal }: Pick<UploadNeeds, 'httpUpload' | 'signal'>,
  onProgress: OnProgress = () => {},
): Promise<unknown> {
  return whileMoving(url, signal, async (ending, moved) => {
    const response = await httpUpload(url, {
      ...upload,
      signal: ending,
      onProgress(share) {
        moved();
        onProgress(share);
      },
    });
    const answer = parse(await readText(response));
    if (response.ok) return answer;
    const words = messageIn(answer);
    const refusal = words
      ? new Failure('RefusedByFileServerError', words)
      : new Error(`${new URL(url).host} answers with ${response.status}`);
    throw asRefusal(response.status, refusal);
  });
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
