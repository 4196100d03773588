import { asObject, parseJson } from '../../../nostr/checked.ts';
import { Event, type EventDraft } from '../../../nostr/Event.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { Failure } from '../../../platform/Failure.ts';
import { readText } from '../../../platform/readBeginning.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import type { CoreNeeds } from '../../CoreNeeds.ts';

/** In milliseconds. */
const PATIENCE = 30_000;

export type Json = Record<string, unknown>;

export interface RequestNeeds extends Pick<CoreNeeds, 'httpFetch'> {
  /** Ends the request early. */
  signal?: AbortSignal;
}

/** The service's own answer to a request that it does not grant. */
export class ServiceRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** Empty if the service gives none. */
    readonly code: string,
  ) {
    super(message);
  }
}

/** A question to the service for hosted circles. The signed event in it says who asks. */
export const CircleRequest = {
  async post<Answer>(
    url: string,
    draft: EventDraft,
    read: (json: Json) => Answer,
    signer: Signer,
    { httpFetch, signal }: RequestNeeds,
  ): Promise<Answer> {
    const event = await Event.from(draft, signer);
    const ending = new AbortController();
    const request = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(Event.toJson(event)),
      signal: AbortSignal.any([ending.signal, signal ?? ending.signal]),
    };
    const exchange = async () => {
      const response = await httpFetch(url, request).catch((cause) => {
        throw new Failure('SilentServiceError', `Nobody answers at ${url}`, { cause });
      });
      return { status: response.status, body: await readText(response) };
    };
    try {
      const answer = await inTime(exchange(), PATIENCE);
      if (answer) return answerOf(answer, read);
      throw new Failure('SilentServiceError', 'The circle service does not answer');
    } finally {
      ending.abort();
    }
  },
};

function answerOf<Answer>(
  { status, body }: { status: number; body: string },
  read: (json: Json) => Answer,
): Answer {
  if (status !== 200) throw refusalIn(status, body);
  try {
    return read(asObject(parseJson(body)));
  } catch (error) {
    throw new Error(`Failed to parse response: ${(error as Error).message}`);
  }
}

/** Something else may have answered instead of the service, such as a server in between. */
function refusalIn(status: number, body: string): Error {
  const { code, error } = readRefusal(body);
  const reason = code || error || `Request failed with status ${status}`;
  // The request was signed here: only its time can be wrong.
  if (status === 401) return new Failure('WrongClockError', reason);
  return new ServiceRefusal(reason, status, code);
}

function readRefusal(body: string): { code: string; error: string } {
  try {
    const { code, error } = asObject(parseJson(body));
    return { code: textIn(code) ?? '', error: textIn(error) ?? body };
  } catch {
    return { code: '', error: '' };
  }
}

function textIn(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
