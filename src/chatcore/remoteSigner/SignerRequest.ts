import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { Failure } from '../../platform/Failure.ts';

/** In seconds. When it is a minute old, relays refuse an event that they would not keep. */
const FRESH = 30;

/** A question to a remote signer, until it is answered or given up. */
export class SignerRequest {
  readonly result: Promise<string>;
  answer: (result: string) => void = () => {};
  fail: (error: Error) => void = () => {};
  /** The page on which the signer wants somebody to approve the request. */
  page: string | undefined;
  isSettled = false;
  private limit: ReturnType<typeof setTimeout> | undefined;
  private last: { event: Promise<Event>; time: number } | undefined;

  /** `patience` is in milliseconds. */
  constructor(
    private readonly encode: () => Promise<Event>,
    private readonly patience: number,
  ) {
    const settled = new Promise<string>((answer, fail) => {
      this.answer = answer;
      this.fail = fail;
    });
    this.result = settled.finally(() => {
      this.isSettled = true;
      clearTimeout(this.limit);
    });
    this.wait();
  }

  /** Waits for the answer from now on. */
  wait(patience = this.patience): void {
    if (this.isSettled) return;
    clearTimeout(this.limit);
    const late = new Failure('SilentSignerError', 'The signer does not answer');
    this.limit = setTimeout(() => this.fail(late), patience);
  }

  /** Returns the same event for all relays, so that the signer sees that it is one request, and a new one later. */
  getEvent(): Promise<Event> {
    const time = currentUnixTimestampSeconds();
    if (!this.last || time - this.last.time > FRESH) this.last = { event: this.encode(), time };
    return this.last.event;
  }
}
