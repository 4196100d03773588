import { Nip40 } from '../../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../../nostr/Event.ts';
import type { Message } from '../../../../nostr/Message.ts';
import type { ConnectNeeds } from './ConnectNeeds.ts';
import { type EventHead, eventHead } from './eventHead.ts';
import { FrameReader } from './FrameReader.ts';
import type { Subscriptions } from './Subscriptions.ts';

/** These stay in their order, so that a subscription ends after its last event. All others overtake them. */
const IN_ORDER = /^\s*\[\s*"(EVENT|EOSE|CLOSED)"/;

/** Who hears of everything that is no event. */
export interface Listener {
  heard(message: Exclude<Message, { type: 'EVENT' }>, relay: string): void;
  /** The worker failed: what it had to read is lost. */
  missed(relay: string): void;
}

/** What relays send. Each event is checked once, however many of them bring it. */
export class Incoming {
  private readonly reader: FrameReader;
  private readonly answers: FrameReader;
  /** By relay: settled when everything before has been handed on. */
  private readonly lastTurns = new Map<string, Promise<void>>();
  /** By event. */
  private readonly checks = new Map<string, Promise<Message | undefined>>();

  constructor(
    private readonly needs: ConnectNeeds,
    private readonly subscriptions: Subscriptions,
    private readonly listener: Listener,
  ) {
    this.reader = new FrameReader(needs.readFrames);
    this.answers = new FrameReader(needs.readFrames);
  }

  receive(relay: string, frame: string): void {
    const head = eventHead(frame);
    if (head) {
      if (this.isNews(relay, head)) this.inTurn(relay, this.check(head.id, frame), head);
    } else if (IN_ORDER.test(frame)) {
      this.inTurn(relay, this.reader.read(frame));
    } else {
      this.handle(relay, this.answers.read(frame)).catch(console.error);
    }
  }

  /** Spares the worker what nobody waits for. */
  private isNews(relay: string, { subscriptionId, id, createdAt }: EventHead): boolean {
    const request = this.subscriptions.find(relay, subscriptionId);
    if (!request) return false;
    request.heartbeats = 0;
    const isKnown = this.needs.eventCache.seenEventIds.has(id);
    if (isKnown) request.options.timeCallBack?.(createdAt);
    return !isKnown;
  }

  /** A copy takes over the check under way, unless that shows the first one to be forged, or another event. */
  private check(id: string, frame: string): Promise<Message | undefined> {
    const read = () => this.reader.read(frame);
    const earlier = this.checks.get(id);
    const isSame = (message?: Message) => message?.type === 'EVENT' && message.message.id === id;
    const check = earlier
      ? earlier.then((message) => (isSame(message) ? message : read()))
      : read();
    this.checks.set(id, check);
    return check;
  }

  private inTurn(relay: string, reading: Promise<Message | undefined>, head?: EventHead): void {
    const last = this.lastTurns.get(relay) ?? Promise.resolve();
    const turn = last.then(() => this.handle(relay, reading, head)).catch(console.error);
    this.lastTurns.set(relay, turn);
  }

  private async handle(
    relay: string,
    reading: Promise<Message | undefined>,
    head?: EventHead,
  ): Promise<void> {
    const message = await reading;
    if (head) this.checks.delete(head.id);
    if (message?.type === 'EVENT') this.deliver(relay, message.message, head?.subscriptionId);
    else if (message) this.listener.heard(message, relay);
    else this.listener.missed(relay);
  }

  private deliver(relay: string, event: Event, subscriptionId = event.subscriptionId ?? ''): void {
    const request = this.subscriptions.find(relay, subscriptionId);
    if (!request) return;
    request.options.timeCallBack?.(event.createdAt);
    if (Nip40.expired(event)) return;
    const handling = this.needs.eventCache.handleOnce(event, relay, () =>
      request.callBack(event, relay),
    );
    this.needs.work.start(`Handling an event of kind ${event.kind}`, handling);
  }
}
