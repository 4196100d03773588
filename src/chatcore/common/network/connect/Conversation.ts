import { asksForLess } from '../../../../nostr/asksForLess.ts';
import type { Message } from '../../../../nostr/Message.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { Authentication } from './Authentication.ts';
import type { ConnectNeeds } from './ConnectNeeds.ts';
import { Incoming } from './Incoming.ts';
import { Publishing } from './Publishing.ts';
import type { RelayLines } from './RelayLines.ts';
import { Subscriptions } from './Subscriptions.ts';

/** In milliseconds. By then a relay that allows four frames a second takes a dozen. */
const REPETITION_DELAY = 3000;

interface ConversationListener {
  noticed(notice: string, relay: string): void;
  refused(result: OKEvent, relay: string): void;
  /** Called when frames of the relay could not be read, and are lost. */
  missed(relay: string): void;
}

/** What is said over open sockets. */
export class Conversation {
  readonly publishing: Publishing;
  readonly subscriptions: Subscriptions;
  private readonly incoming: Incoming;
  private readonly auths = new Map<string, Authentication>();
  /** By relay: says everything again that the relay has dropped or put off. */
  private readonly repetitions = new Map<string, () => void>();

  constructor(
    private readonly lines: RelayLines,
    private readonly needs: ConnectNeeds,
    private readonly listener: ConversationListener,
  ) {
    const authenticate = (relay: string) => {
      needs.work.start('Authenticating', this.authentication(relay).authenticate());
    };
    const later = (relay: string) => this.repeatLater(relay);
    const { refused } = listener;
    this.publishing = new Publishing(lines, authenticate, later, refused);
    this.subscriptions = new Subscriptions(lines, authenticate, later, needs.work, refused);
    this.incoming = new Incoming(needs, this.subscriptions, {
      heard: (message, relay) => this.heard(message, relay),
      missed: listener.missed,
    });
  }

  received(relay: string, frame: string): void {
    this.incoming.receive(relay, frame);
  }

  opened(relay: string): void {
    this.publishing.opened(relay);
    this.subscriptions.askWaiting(relay);
  }

  lost(relay: string): void {
    this.auths.get(relay)?.end();
    this.auths.delete(relay);
    this.publishing.lost(relay);
    this.subscriptions.lost(relay);
  }

  /** Called every few seconds. Returns the relays that have not answered something in time. */
  beat(): Set<string> {
    // The missing answers may be among the frames that are still being read.
    if (this.incoming.isReading) return new Set();
    const busy = this.incoming.takeBusy();
    return new Set([...this.publishing.beat(busy), ...this.subscriptions.beat(busy)]);
  }

  /** Everything that waits for an answer fails. */
  close(): void {
    this.publishing.closeAll();
    this.subscriptions.closeAll();
  }

  private heard({ type, message }: Message, relay: string): void {
    switch (type) {
      case 'EOSE':
        this.subscriptions.finished(message, relay);
        break;
      case 'CLOSED':
        this.subscriptions.closed(message, relay);
        break;
      case 'OK':
        if (this.auths.get(relay)?.isAnsweredBy(message)) this.authenticated(message, relay);
        else this.publishing.answered(message, relay);
        break;
      case 'NOTICE':
        this.subscriptions.noticed(message, relay);
        if (asksForLess(message)) this.repeatLater(relay);
        this.auths.get(relay)?.noticed(message);
        this.listener.noticed(message, relay);
        break;
      case 'AUTH':
        this.needs.work.start('Authenticating', this.authentication(relay).challenged(message));
    }
  }

  private repeatLater(relay: string): void {
    const repeat = () => {
      this.auths.get(relay)?.repeat();
      this.publishing.repeat(relay);
      this.subscriptions.repeat(relay);
    };
    const later = this.repetitions.get(relay) ?? this.needs.work.later(repeat, REPETITION_DELAY);
    this.repetitions.set(relay, later);
    later();
  }

  /**
   * Waits until all earlier frames are read: there may be refusals among them, which would be taken for answers to what
   * is asked again now.
   */
  private authenticated(result: OKEvent, relay: string): void {
    const reading = this.incoming.whenRead(relay);
    const hearing = reading.then(() => this.auths.get(relay)?.answered(result));
    this.needs.work.start('Authenticating', hearing);
  }

  private authentication(relay: string): Authentication {
    const known = this.auths.get(relay);
    if (known) return known;
    const send = (frame: string) => this.lines.send(relay, frame);
    const authentication = new Authentication(relay, this.needs.signer, send, {
      accepted: () => {
        this.publishing.sendAgain(relay);
        this.subscriptions.askAgain(relay);
      },
      refused: (words) => {
        this.publishing.refuseUser(relay);
        this.subscriptions.refuseUser(relay, words);
      },
    });
    this.auths.set(relay, authentication);
    return authentication;
  }
}
