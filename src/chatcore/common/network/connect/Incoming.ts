import { Nip40 } from '../../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../../nostr/Event.ts';
import { Filter } from '../../../../nostr/Filter.ts';
import type { Message } from '../../../../nostr/Message.ts';
import { trace } from '../../../../nostr/trace.ts';
import type { ConnectNeeds } from './ConnectNeeds.ts';
import { FrameReader } from './FrameReader.ts';
import { type EventHead, eventHead, frameHead } from './frameHead.ts';
import type { Subscriptions } from './Subscriptions.ts';

/** Who hears of everything that is no event. */
export interface Listener {
  heard(message: Exclude<Message, { type: 'EVENT' }>, relay: string): void;
  /** The worker failed: what it had to read is lost. */
  missed(relay: string): void;
}

type Reading = Promise<Message | undefined>;

/** What relays send. Each event is checked once, however many of them bring it. */
export class Incoming {
  private readonly reader: FrameReader;
  private readonly answers: FrameReader;
  /** By relay: settled when everything before has been handed on. */
  private readonly lastTurns = new Map<string, Promise<void>>();
  /** By event. */
  private readonly checks = new Map<string, Reading>();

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

  /** A subscription ends after its last event. Whatever belongs to none overtakes them all. */
  receive(relay: string, frame: string): void {
    const { type, subscriptionId } = frameHead(frame);
    if (type === 'EVENT') {
      this.receiveEvent(relay, frame, subscriptionId);
    } else if (type === 'EOSE' || type === 'CLOSED') {
      if (type === 'EOSE') this.subscriptions.find(relay, subscriptionId)?.options.sentCallBack?.();
      this.inTurn(relay, this.reader.read(frame));
    } else {
      this.handle(relay, this.answers.read(frame)).catch(console.error);
    }
  }

  /** Resolves when all has been handed on that subscriptions on this relay have got until now. */
  async whenRead(relay: string): Promise<void> {
    await this.lastTurns.get(relay);
  }

  /** Spares the worker what is known, and what nobody waits for. */
  private receiveEvent(relay: string, frame: string, subscriptionId: string): void {
    const request = this.subscriptions.find(relay, subscriptionId);
    const event = request && eventHead(frame, subscriptionId);
    if (!event) {
      trace('dropped', frame, 'nobody waits for it any more');
      return;
    }
    // What people write meanwhile says nothing about whether the relay will ever have sent what it had.
    if (event.createdAt < request.askedAt) request.heartbeats = 0;
    request.options.timeCallBack?.(event.createdAt);
    const isKnown = this.needs.eventCache.seenEventIds.has(event.id);
    if (isKnown) trace('dropped', frame, 'it has come before');
    else this.inTurn(relay, this.check(event.id, frame), event);
  }

  /** A copy takes over the check under way, unless that shows the first one to be forged, or another event. */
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
    const request = this.subscriptions.find(relay, subscriptionId);
    const { eventCache, work } = this.needs;
    // Whoever gets what is not for them would take it for handled, and it would not reach the others.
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
