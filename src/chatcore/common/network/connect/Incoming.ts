import { Nip40 } from '../../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { Filter } from '../../../../nostr/Filter.ts';
import type { Message } from '../../../../nostr/Message.ts';
import { trace } from '../../../../nostr/trace.ts';
import type { ConnectNeeds } from './ConnectNeeds.ts';
import { FrameReader } from './FrameReader.ts';
import { type EventHead, eventHead, frameHead } from './frameHead.ts';
import type { Requests, Subscriptions } from './Subscriptions.ts';

/** How many answered questions are remembered. */
const MOST_ANSWERED = 50;

/** Gets all messages that are no events. */
export interface Listener {
  heard(message: Exclude<Message, { type: 'EVENT' }>, relay: string): void;
  /** Called when the worker has failed: the frames that it had to read are lost. */
  missed(relay: string): void;
}

type Reading = Promise<Message | undefined>;

/** What relays send. Each event is checked once, however many of them bring it. */
export class Incoming {
  private readonly reader: FrameReader;
  private readonly answers: FrameReader;
  /** By relay: settled when all frames until now have been handed on. */
  private readonly lastTurns = new Map<string, Promise<void>>();
  /** By event. */
  private readonly checks = new Map<string, Reading>();
  /** The questions that relays have answered last. Some say too early that this was all, and the rest follows. */
  private readonly answered = new Map<string, Requests>();
  private readonly busy = new Set<string>();

  constructor(
    private readonly needs: ConnectNeeds,
    private readonly subscriptions: Subscriptions,
    private readonly listener: Listener,
  ) {
    this.reader = new FrameReader(needs.readFrames);
    this.answers = new FrameReader(needs.readFrames);
  }

  get isReading(): boolean {
    return this.reader.isReading || this.answers.isReading;
  }

  /**
   * Returns the relays that have sent stored events since the last call. On a slow network all that they answer meanwhile
   * comes after these.
   */
  takeBusy(): ReadonlySet<string> {
    const busy = new Set(this.busy);
    this.busy.clear();
    return busy;
  }

  /** Frames of subscriptions are handed on in their order. All others don't wait for them. */
  receive(relay: string, frame: string): void {
    const { type, subscriptionId } = frameHead(frame);
    if (type === 'EVENT') {
      this.receiveEvent(relay, frame, subscriptionId);
    } else if (type === 'EOSE' || type === 'CLOSED') {
      if (type === 'EOSE') this.noteAnswer(relay, subscriptionId);
      this.inTurn(relay, this.reader.read(frame));
    } else {
      this.handle(relay, this.answers.read(frame)).catch(console.error);
    }
  }

  /** Resolves when all frames of subscriptions that this relay has sent until now have been handed on. */
  async whenRead(relay: string): Promise<void> {
    await this.lastTurns.get(relay);
  }

  private noteAnswer(relay: string, subscriptionId: string): void {
    const request = this.subscriptions.find(relay, subscriptionId);
    if (!request) return;
    request.options.sentCallBack?.();
    if (request.options.closeSubscription === false) return;
    this.answered.set(`${relay} ${subscriptionId}`, request);
    const [oldest = ''] = this.answered.keys();
    if (this.answered.size > MOST_ANSWERED) this.answered.delete(oldest);
  }

  private findRequest(relay: string, subscriptionId: string): Requests | undefined {
    const open = this.subscriptions.find(relay, subscriptionId);
    return open ?? this.answered.get(`${relay} ${subscriptionId}`);
  }

  /** Drops known events, and those of ended subscriptions, before the worker has to check them. */
  private receiveEvent(relay: string, frame: string, subscriptionId: string): void {
    const request = this.findRequest(relay, subscriptionId);
    const event = request && eventHead(frame, subscriptionId);
    if (!event || isStored(event, request)) this.busy.add(relay);
    if (!event) {
      trace('dropped', frame, 'nobody waits for it any more');
      return;
    }
    request.options.timeCallBack?.(event.createdAt);
    const isKnown = this.needs.eventCache.seenEventIds.has(event.id);
    if (isKnown) trace('dropped', frame, 'it has come before');
    else this.inTurn(relay, this.check(event.id, frame), event);
  }

  /** A copy of an event shares the check of the first one, unless that turns out to be forged, or another event. */
  private check(id: string, frame: string): Reading {
    const read = () => this.reader.read(frame);
    const isSame = (message?: Message) => message?.type === 'EVENT' && message.message.id === id;
    const earlier = this.checks.get(id);
    const check = earlier
      ? earlier.then((message) => (isSame(message) ? message : read()))
      : read();
    this.checks.set(id, check);
    return check;
  }

  private inTurn(relay: string, reading: Reading, event?: EventHead): void {
    const last = this.lastTurns.get(relay) ?? Promise.resolve();
    const turn = last.then(() => this.handle(relay, reading, event)).catch(console.error);
    this.lastTurns.set(relay, turn);
  }

  private async handle(relay: string, reading: Reading, event?: EventHead): Promise<void> {
    const message = await reading;
    if (event) this.checks.delete(event.id);
    if (!message) this.listener.missed(relay);
    else if (message.type !== 'EVENT') this.listener.heard(message, relay);
    else if (event) this.deliver(relay, message.message, event.subscriptionId);
  }

  private deliver(relay: string, event: Event, subscriptionId: string): void {
    const request = this.findRequest(relay, subscriptionId);
    const { eventCache, work } = this.needs;
    // An event that was not asked for would count as handled, and then not reach the feed that wants it.
    if (!request?.filters.some((filter) => Filter.fits(filter, event))) {
      trace('dropped', event, 'nobody has asked for it');
    } else if (eventCache.seenEventIds.has(event.id)) {
      trace('dropped', event, 'it has come before');
    } else if (Nip40.expired(event)) {
      trace('dropped', event, 'its time is over');
    } else {
      trace('received', event, relay);
      const handling = eventCache.handleOnce(event, relay, () => request.callBack(event, relay));
      work.start(`Handling an event of kind ${event.kind}`, handling);
    }
  }
}

/** Whether the relay seems to have had the event when it was asked. The clock of its author may be ahead. */
function isStored({ createdAt }: EventHead, { askedAt, options }: Requests): boolean {
  return createdAt < askedAt || options.closeSubscription !== false;
}
