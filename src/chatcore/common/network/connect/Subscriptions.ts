import { asksForFewer, asksForLess } from '../../../../nostr/asksForLess.ts';
import { Nip42 } from '../../../../nostr/codecs/Nip42.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../../nostr/Event.ts';
import type { Filter } from '../../../../nostr/Filter.ts';
import { frames } from '../../../../nostr/frames.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import type { RunningWork } from '../../thread/RunningWork.ts';
import type { RelayLines } from './RelayLines.ts';

/** Of the places on a relay, `ConnectLatencyHelper` needs one at any time. */
const KEPT_FREE = 1;
/**
 * In milliseconds: how long a relay is believed that it takes fewer. It may only have dropped the frames that ended some,
 * and if not, it says so again.
 */
const PLACES_KNOWN = 60_000;
/** Ten to fifteen seconds. In heartbeats, which stop while a phone sleeps: no answer can arrive then. */
const PATIENCE = 3;

/** An event counts as handled when the promise resolves. */
export type EventCallBack = (event: Event, relay: string) => void | Promise<void>;

/** Called once for each relay: whether it has sent all stored events, and which other relays are not finished. */
export type EoseCallBack = (
  result: OKEvent,
  relay: string,
  unfinished: string[],
) => void | Promise<void>;

export interface SubscriptionOptions {
  /** With `false`, the subscription stays open for new events. Otherwise it ends after the stored ones. */
  closeSubscription?: boolean;
  eoseCallBack?: EoseCallBack | undefined;
  /** Gets the time of every event that arrives, also of known ones, which `callBack` does not get. */
  timeCallBack?(createdAt: number): void;
  /** Called when all stored events have arrived. They may still have to be read. */
  sentCallBack?(): void;
  /** Called when a subscription that was to stay open has ended: by the relay, or with the connection. */
  closedCallBack?(): void;
}

/** What runs on one relay for a subscription. */
export interface Requests {
  readonly requestId: string;
  readonly relay: string;
  readonly filters: readonly Filter[];
  readonly requestMessage: string;
  readonly callBack: EventCallBack;
  readonly options: SubscriptionOptions;
  /** The relays on which the subscription is not finished. All its requests share this set. */
  readonly unfinished: Set<string>;
  /** Waits for a free place; asked; live, when the relay has sent what it had and now sends what comes. */
  state: 'waiting' | 'asked' | 'live';
  /** In seconds. Zero until the relay was asked. */
  askedAt: number;
  /** How many other ones were open on the relay then. */
  others: number;
  /** How many have passed since the relay was asked, or has last sent any stored event. */
  heartbeats: number;
  wasAskedAgain: boolean;
  /** Why the relay has refused it. Set while the relay has to learn first who the user is. */
  refusal?: string;
}

/** The subscriptions on all relays. On each relay a subscription ends when its socket is lost. */
export class Subscriptions {
  /** By relay, then by subscription, the oldest first. */
  private readonly requestsMap = new Map<string, Map<string, Requests>>();
  /** By relay: the subscriptions that were ended last. */
  private readonly lastClosed = new Map<string, string[]>();
  /** The relays that count too many open ones: they may have dropped frames that ended some. */
  private readonly full = new Set<string>();
  /** By relay: how many can be open, as its last refusals have shown. */
  private readonly places = new Map<string, { count: number; learntAt: number }>();
  private isClosed = false;

  constructor(
    private readonly lines: RelayLines,
    private readonly authenticate: (relay: string) => void,
    /** Called when the relay answers something only later. */
    private readonly repeatLater: (relay: string) => void,
    private readonly work: RunningWork,
    private readonly refused: (result: OKEvent, relay: string) => void,
  ) {}

  add(
    requestId: string,
    filtersByRelay: Record<string, Filter[]>,
    callBack: EventCallBack,
    options: SubscriptionOptions,
  ): void {
    const unfinished = new Set(Object.keys(filtersByRelay));
    for (const [relay, filters] of Object.entries(filtersByRelay)) {
      const requests = this.requestsMap.get(relay) ?? new Map<string, Requests>();
      this.requestsMap.set(relay, requests);
      requests.set(requestId, {
        requestId,
        relay,
        filters,
        requestMessage: frames.request(requestId, filters),
        callBack,
        options,
        unfinished,
        state: 'waiting',
        askedAt: 0,
        others: 0,
        heartbeats: 0,
        wasAskedAgain: false,
      });
      this.askWaiting(relay);
    }
    if (this.isClosed) queueMicrotask(() => this.closeAll());
  }

  find(relay: string, requestId: string): Requests | undefined {
    return this.requestsMap.get(relay)?.get(requestId);
  }

  /** Asks for as many subscriptions as there are free places, the oldest first. */
  askWaiting(relay: string): void {
    if (!this.lines.isOpen(relay)) return;
    const requests = this.on(relay);
    const open = requests.filter(({ state }) => state !== 'waiting').length;
    const asked = requests.filter(({ state }) => state === 'asked').length;
    // Where all places are taken by what stays open, one more is asked at a time.
    const free = Math.max(this.placesOn(relay) - KEPT_FREE - open, asked ? 0 : 1);
    const waiting = requests.filter(({ state }) => state === 'waiting');
    for (const [i, request] of waiting.slice(0, free).entries()) {
      if (!request.askedAt) request.heartbeats = 0;
      request.state = 'asked';
      request.askedAt = currentUnixTimestampSeconds();
      request.others = open + i;
      this.lines.send(relay, request.requestMessage);
    }
  }

  /** Not every relay says before how many it takes. */
  private placesOn(relay: string): number {
    const learnt = this.places.get(relay);
    const isKnown = learnt && performance.now() - learnt.learntAt < PLACES_KNOWN;
    return isKnown ? learnt.count : this.lines.limitsOf(relay).subscriptions;
  }

  /** Called with what a relay says about no subscription in particular. */
  noticed(words: string, relay: string): void {
    if (!asksForFewer(words)) return;
    // Relays read one question after the other, so they have no place for the last ones.
    const last = this.on(relay).findLast(({ state }) => state === 'asked');
    this.putBack(relay, last);
  }

  /** Lets a question for which the relay has no place wait until another one has its answer. */
  private putBack(relay: string, request: Requests | undefined): void {
    this.full.add(relay);
    if (!request) return;
    request.state = 'waiting';
    const count = Math.min(this.placesOn(relay), request.others);
    this.places.set(relay, { count, learntAt: performance.now() });
  }

  /**
   * Asks again what the relay may have dropped or put off. What has arrived all the same changes nothing. Ends are said
   * again only where places are missing: they would use up the frames that the relay still takes.
   */
  repeat(relay: string): void {
    const closed = this.full.delete(relay) ? this.lastClosed.get(relay) : undefined;
    for (const id of closed ?? []) this.lines.send(relay, frames.close(id));
    for (const { state, requestMessage } of this.on(relay))
      if (state === 'asked') this.lines.send(relay, requestMessage);
    this.askWaiting(relay);
  }

  /** Called when the relay does not accept who the user is, with its words. */
  refuseUser(relay: string, words: string): void {
    for (const request of this.on(relay))
      if (request.refusal) this.refuse(request, `${request.refusal} ${words}`);
  }

  /** Called when the relay knows who the user is: until now it may have left out stored events. */
  askAgain(relay: string): void {
    for (const request of this.on(relay)) {
      const { filters, refusal, state } = request;
      const wantsOnlyNew = filters.every(({ limit }) => limit === 0);
      if (state === 'waiting' || (state === 'live' && wantsOnlyNew && !refusal)) continue;
      request.wasAskedAgain = true;
      delete request.refusal;
      this.lines.send(relay, request.requestMessage);
    }
  }

  /** Called when the relay has sent all stored events. */
  finished(requestId: string, relay: string): void {
    const request = this.find(relay, requestId);
    if (!request) return;
    if (request.state === 'waiting') request.state = 'asked'; // the relay had no place for another one
    this.finish(request, true);
  }

  /** Called when the relay has ended a subscription, or refuses it until it knows who the user is. */
  closed(
    { subscriptionId, message }: { subscriptionId: string; message: string },
    relay: string,
  ): void {
    const request = this.find(relay, subscriptionId);
    if (!request) return;
    const canAskAgain = !request.wasAskedAgain && this.lines.mayKnowUser(relay);
    if (Nip42.authRequired(message) && canAskAgain) {
      request.refusal = message;
      this.authenticate(relay);
    } else if (asksForLess(message) && request.state === 'asked') {
      if (asksForFewer(message)) this.putBack(relay, request);
      this.repeatLater(relay);
    } else {
      this.refuse(request, message);
    }
  }

  private refuse(request: Requests, message: string): void {
    const { relay, requestId: eventId } = request;
    if (message) this.refused({ eventId, status: false, message }, relay);
    this.end(request, message);
  }

  /** No more stored events will come. */
  private finish(request: Requests, status: boolean): void {
    if (request.state === 'live') return;
    if (request.options.closeSubscription !== false || request.state === 'waiting') {
      this.close(request);
    } else {
      request.state = 'live';
      request.unfinished.delete(request.relay);
      this.askWaiting(request.relay);
    }
    this.tellEnd(request, status);
  }

  /** No more events will come. `message` is what the relay says about it. */
  private end(request: Requests, message?: string): void {
    if (!this.forget(request)) return;
    if (request.state === 'live') request.options.closedCallBack?.();
    else this.tellEnd(request, false, message);
    this.askWaiting(request.relay);
  }

  /** Ends the subscription on this relay, or on all relays if none is named. Calls none of its callbacks. */
  closeRequests(requestId: string, relay?: string): void {
    for (const url of relay ? [relay] : this.requestsMap.keys()) {
      const request = this.find(url, requestId);
      if (request) this.close(request);
    }
  }

  lost(relay: string): void {
    this.lastClosed.delete(relay);
    this.full.delete(relay);
    this.places.delete(relay);
    for (const request of this.on(relay)) {
      if (request.state === 'waiting') request.askedAt = 0;
      else this.end(request);
    }
  }

  /** Returns the relays that have not answered in time. The answers of busy ones are still on their way. */
  beat(busy: ReadonlySet<string>): string[] {
    const unanswered = [...this.requestsMap.keys()].flatMap((relay) => {
      const requests = this.on(relay).filter(({ state }) => state !== 'live');
      const asked = requests.filter(({ state }) => state === 'asked');
      // The others wait for a place, and get it when one of these has its answer.
      return asked.length ? asked : requests;
    });
    for (const request of unanswered)
      request.heartbeats = busy.has(request.relay) ? 0 : request.heartbeats + 1;
    const late = unanswered.filter(({ heartbeats }) => heartbeats >= PATIENCE);
    for (const request of late) this.finish(request, false);
    return late.map(({ relay }) => relay);
  }

  /** For good. */
  closeAll(): void {
    this.isClosed = true;
    for (const relay of this.requestsMap.keys())
      for (const request of this.on(relay)) this.end(request);
  }

  private on(relay: string): Requests[] {
    return [...(this.requestsMap.get(relay)?.values() ?? [])];
  }

  private close(request: Requests): void {
    if (!this.forget(request)) return;
    const { relay, requestId } = request;
    if (request.askedAt) {
      this.lines.send(relay, frames.close(requestId));
      const lastClosed = [...(this.lastClosed.get(relay) ?? []), requestId];
      this.lastClosed.set(relay, lastClosed.slice(-this.lines.limitsOf(relay).subscriptions));
    }
    this.askWaiting(relay);
  }

  private forget({ relay, requestId, unfinished }: Requests): boolean {
    unfinished.delete(relay);
    return this.requestsMap.get(relay)?.delete(requestId) ?? false;
  }

  private tellEnd(
    { requestId, relay, options, unfinished }: Requests,
    status: boolean,
    message = '',
  ): void {
    const result = { eventId: requestId, status, message };
    const tell = async () => options.eoseCallBack?.(result, relay, [...unfinished]);
    this.work.start('Ending a subscription', tell());
  }
}
