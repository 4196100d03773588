import { Nip42 } from '../../../../nostr/codecs/Nip42.ts';
import { frames } from '../../../../nostr/frames.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { refusesDate } from '../../../../nostr/refusesDate.ts';
import type { Signer } from '../../../../nostr/Signer.ts';

/** In milliseconds. A relay that still asks then has dropped the answer without a word. */
const LONGEST_WAIT = 10_000;

/**
 * How one relay learns who the user is. The app tells it only after a refusal, and again on each new socket:
 *
 *     anonymous → signing → sent → accepted, or anonymous again
 */
export class Authentication {
  private state: 'anonymous' | 'signing' | 'sent' | 'accepted' = 'anonymous';
  private isWanted = false;
  private challenge = '';
  private isChallengeAnswered = false;
  private eventId = '';
  private frame = '';
  private sentAt = 0;

  constructor(
    private readonly relay: string,
    private readonly signer: Signer,
    private send: (frame: string) => void,
    private readonly listener: { accepted(): void; refused(words: string): void },
  ) {}

  async challenged(challenge: string): Promise<void> {
    this.challenge = challenge;
    this.isChallengeAnswered = false;
    if (this.isWanted) await this.authenticate();
  }

  /** Called when the relay refuses something until it knows the user. If signing fails, the next refusal repeats it. */
  async authenticate(): Promise<void> {
    if (this.state === 'sent' && performance.now() - this.sentAt > LONGEST_WAIT) this.sendFrame();
    if (this.state === 'signing' || this.state === 'sent') return;
    this.isWanted = true;
    const { challenge } = this;
    if (!challenge || this.isChallengeAnswered) {
      if (this.state === 'accepted') this.listener.accepted();
      return;
    }
    this.state = 'signing';
    try {
      const event = await Nip42.encode({ challenge, relay: this.relay }, this.signer);
      this.isChallengeAnswered = this.challenge === challenge; // another one may have come meanwhile
      this.eventId = event.id;
      this.state = 'sent';
      this.frame = frames.auth(event);
      this.sendFrame();
    } catch (error) {
      this.state = 'anonymous';
      this.isWanted = false;
      throw error;
    }
  }

  isAnsweredBy({ eventId }: OKEvent): boolean {
    return this.state === 'sent' && eventId === this.eventId;
  }

  answered(result: OKEvent): void {
    if (!this.isAnsweredBy(result)) return;
    this.state = result.status ? 'accepted' : 'anonymous';
    this.isWanted = false;
    // Once people have set their clock right, the next refusal is answered anew.
    if (refusesDate(result.message)) this.isChallengeAnswered = false;
    if (result.status) this.listener.accepted();
    else this.listener.refused(result.message);
  }

  /** Called after the relay has dropped frames. */
  repeat(): void {
    if (this.state === 'sent') this.sendFrame();
  }

  /** Called with a notice: some relays answer so if they can't find out who anybody is. */
  noticed(words: string): void {
    if (this.state !== 'sent' || !/\bauth/i.test(words)) return;
    this.state = 'anonymous';
    this.isWanted = false;
    this.listener.refused(words);
  }

  /** Called when the socket is lost: an event that is still being signed must not be sent on the next one. */
  end(): void {
    this.send = () => {};
  }

  private sendFrame(): void {
    this.sentAt = performance.now();
    this.send(this.frame);
  }
}
