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
  /** By relay: settled when everything before has been handed on. */
  private readonly lastTurns = new Map<string, Promise<void>>();
  private readonly checks = new Map<string, Promise<Message>>();

  constructor(
    private readonly needs: ConnectNeeds,
    private readonly subscriptions: Subscriptions,
    private readonly listener: Listener,
  ) {
    this.reader = new FrameReader(needs.readFrames);
  }

  receive(relay: string, frame: string): void {
    const head = eventHead(frame);
    if (head) {
      if (this.isNews(relay, head)) this.inTurn(relay, this.check(head.id, frame), head);
    } else if (IN_ORDER.test(frame)) {
      this.inTurn(relay, this.reader.read(frame));
    } else {
      this.needs.readFrames([frame]).then(
        ([message]) => message && this.handle(relay, message),
        () => this.listener.missed(relay),
      );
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

  /** A copy takes over the check under way, unless that shows the first one to be forged. */
  private check(id: string, frame: string): Promise<Message> {
    const read = () => this.reader.read(frame);
    const earlier = this.checks.get(id);
    const check = earlier
      ? earlier.then((message) => (message.type === 'EVENT' ? message : read()))
      : read();
    this.checks.set(id, check);
    return check;
  }

  private inTurn(relay: string, reading: Promise<Message>, head?: EventHead): void {
    const read = reading.catch(() => undefined);
    const turn = async () => {
      const message = await read;
      if (message) this.handle(relay, message, head?.subscriptionId);
      else this.listener.missed(relay);
      if (head) this.checks.delete(head.id);
    };
    const last = this.lastTurns.get(relay) ?? Promise.resolve();
    this.lastTurns.set(relay, last.then(turn).catch(console.error));
  }

  private handle(relay: string, message: Message, subscriptionId?: string): void {
    if (message.type === 'EVENT') {
      const event = message.message;
      this.deliver(relay, event, subscriptionId ?? event.subscriptionId ?? '');
    } else {
      this.listener.heard(message, relay);
    }
  }

  private deliver(relay: string, event: Event, subscriptionId: string): void {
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
