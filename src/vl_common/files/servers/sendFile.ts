import type { HttpUpload } from '../../../platform/Connections.ts';
import { Failure } from '../../../platform/Failure.ts';
import { readText } from '../../../platform/readBeginning.ts';
import { whenNetworkChanges } from '../../../platform/whenNetworkChanges.ts';
import type { OnProgress, UploadNeeds } from '../UploadNeeds.ts';
import { asRefusal } from './asRefusal.ts';
import { whileMoving } from './whileMoving.ts';

type Upload = Pick<HttpUpload, 'method' | 'headers' | 'body'>;
type Needs = Pick<UploadNeeds, 'httpUpload' | 'signal'>;

/**
 * Returns the server's answer, which is parsed if it is JSON. Fails when nothing has moved for a minute. When the network
 * changes the file is sent anew, since its connection may be dead without any sign.
 */
export async function sendFile(
  url: string,
  upload: Upload,
  { httpUpload, signal }: Needs,
  onProgress?: OnProgress,
): Promise<unknown> {
  const change = new AbortController();
  const endWatch = whenNetworkChanges(() => change.abort());
  const needs = { httpUpload, signal: AbortSignal.any([signal, change.signal]) };
  try {
    return await sendOnce(url, upload, needs, onProgress);
  } catch (error) {
    if (signal.aborted || !change.signal.aborted) throw error;
  } finally {
    endWatch();
  }
  return sendFile(url, upload, { httpUpload, signal }, onProgress);
}

async function sendOnce(
  url: string,
  upload: Upload,
  { httpUpload, signal }: Needs,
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
