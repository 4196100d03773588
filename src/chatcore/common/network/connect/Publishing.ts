import { asksForLess } from '../../../../nostr/asksForLess.ts';
import { Nip42 } from '../../../../nostr/codecs/Nip42.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { frames } from '../../../../nostr/frames.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { trace } from '../../../../nostr/trace.ts';
import type { RelayLines } from './RelayLines.ts';

/** Ten to fifteen seconds. In heartbeats, which stop while a phone sleeps: no answer can arrive then. */
const PATIENCE = 3;

/** What stands in the place of an answer when there is no connection, or none any more. */
export const CONNECTION_LOST = 'not connect to relay';

/** An event on its way. */
interface Sends {
  readonly event: Event;
  readonly sendMessage: string;
  readonly sendCallBack: (result: OKEvent) => void;
  /** The relays whose answer is missing. */
  readonly relays: Map<string, Unanswered>;
  readonly isForNow: boolean;
  heartbeats: number;
}

interface Unanswered {
  /** Set when the relay wants to know first who the user is. It is the result if the relay never accepts the event. */
  refusal?: OKEvent;
  wasSentAgain?: boolean;
  /** The relay has said that it takes the event only later. */
  isPutOff?: boolean;
}

/** Events on their way, and what relays make of them. */
export class Publishing {
  private readonly sends = new Set<Sends>();

  constructor(
    private readonly lines: RelayLines,
    private readonly authenticate: (relay: string) => void,
    /** Called when the relay takes something only later. */
    private readonly repeatLater: (relay: string) => void,
    private readonly refused: (result: OKEvent, relay: string) => void,
  ) {}

  /**
   * Returns the first success, or the failure of the last relay. With `isForNow` an event fails when the connection is
   * lost, and is not sent again on the next one.
   */
  send(event: Event, relays: string[], isForNow = false): Promise<OKEvent> {
    return new Promise((sendCallBack) => {
      const sends: Sends = {
        event,
        sendMessage: frames.event(event),
        sendCallBack,
        relays: new Map(relays.map((relay) => [relay, {}])),
        isForNow,
        heartbeats: 0,
      };
      this.sends.add(sends);
      trace('sent', event, relays.join(' ') || 'to no relay');
      for (const relay of sends.relays.keys()) {
        // The relay would end the connection, and again on the next one.
        if (sends.sendMessage.length > this.lines.limitsOf(relay).frame) this.refuse(sends, relay);
        else if (!this.lines.send(relay, sends.sendMessage))
          this.fail(sends, relay, CONNECTION_LOST);
      }
      if (!relays.length) this.fail(sends, '', CONNECTION_LOST);
    });
  }

  /** Called with a relay's answer. It counts for all calls that have sent the same event there. */
  answered(result: OKEvent, relay: string): void {
    for (const sends of this.sends) {
      const unanswered = sends.event.id === result.eventId && sends.relays.get(relay);
      if (!unanswered) continue;
      if (!result.status && Nip42.authRequired(result.message) && !unanswered.wasSentAgain) {
        unanswered.refusal = result;
        this.authenticate(relay);
      } else if (!result.status && asksForLess(result.message)) {
        unanswered.isPutOff = true;
        this.repeatLater(relay);
      } else {
        if (!result.status && result.message) this.refused(result, relay);
        this.settle(sends, relay, result);
      }
    }
  }

  /** Sends again what the relay has dropped or put off. If it has an event already, it says so. */
  repeat(relay: string): void {
    for (const { event, relays, sendMessage } of this.sends) {
      const unanswered = relays.get(relay);
      if (!unanswered || (isEphemeral(event) && !unanswered.isPutOff)) continue;
      unanswered.isPutOff = false;
      this.lines.send(relay, sendMessage);
    }
  }

  /** Called when the relay does not accept who the user is. */
  refuseUser(relay: string): void {
    for (const sends of this.sends) {
      const refusal = sends.relays.get(relay)?.refusal;
      if (refusal) this.settle(sends, relay, refusal);
    }
  }

  /** Called when the relay knows who the user is. */
  sendAgain(relay: string): void {
    for (const { relays, sendMessage } of this.sends) {
      const unanswered = relays.get(relay);
      if (!unanswered?.refusal || unanswered.wasSentAgain) continue;
      unanswered.wasSentAgain = true;
      this.lines.send(relay, sendMessage);
    }
  }

  lost(relay: string): void {
    for (const sends of this.sends) {
      if (sends.isForNow && sends.relays.has(relay)) this.fail(sends, relay, CONNECTION_LOST);
    }
  }

  /** Sends unanswered events again on a new socket. If the relay has an event already, it says so. */
  opened(relay: string): void {
    for (const { event, relays, sendMessage } of this.sends) {
      if (!relays.has(relay) || isEphemeral(event)) continue;
      relays.set(relay, {});
      this.lines.send(relay, sendMessage);
    }
  }

  /** Returns the relays that have not answered in time. The answers of busy ones are still on their way. */
  beat(busy: ReadonlySet<string>): string[] {
    for (const sends of this.sends) {
      const isOnItsWay = [...sends.relays.keys()].some((relay) => busy.has(relay));
      sends.heartbeats = isOnItsWay ? 0 : sends.heartbeats + 1;
    }
    const late = [...this.sends].filter(({ heartbeats }) => heartbeats >= PATIENCE);
    return late.flatMap((sends) =>
      [...sends.relays].flatMap(([relay, { refusal }]) => {
        if (refusal) this.settle(sends, relay, refusal);
        else this.fail(sends, relay, 'Time Out');
        return refusal ? [] : [relay];
      }),
    );
  }

  closeAll(): void {
    for (const sends of this.sends) {
      for (const relay of sends.relays.keys()) this.fail(sends, relay, CONNECTION_LOST);
    }
  }

  private refuse(sends: Sends, relay: string): void {
    const message = 'the event is too large for this relay';
    this.settle(sends, relay, { eventId: sends.event.id, status: false, message });
  }

  private fail(sends: Sends, relay: string, message: string): void {
    this.settle(sends, relay, {
      eventId: sends.event.id,
      status: false,
      message,
      isUnanswered: true,
    });
  }

  private settle(sends: Sends, relay: string, result: OKEvent): void {
    sends.relays.delete(relay);
    if (!result.status) trace('dropped', sends.event, `${relay} ${result.message}`);
    if (result.status || !sends.relays.size) sends.sendCallBack(result);
    if (!sends.relays.size) this.sends.delete(sends);
  }
}

/** Relays don't store such events, so they would pass on a second copy. */
function isEphemeral({ kind }: Event): boolean {
  return kind >= 20_000 && kind < 30_000;
}
