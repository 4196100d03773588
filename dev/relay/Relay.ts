import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { type Filter, matchFilters } from 'nostr-tools/filter';
import { type Event, finalizeEvent, getPublicKey, verifyEvent } from 'nostr-tools/pure';
import { type WebSocket, WebSocketServer } from 'ws';
import { replaceFile } from '../replaceFile.ts';
import type { Tenants } from '../Tenants.ts';
import { EventStore } from './EventStore.ts';
import { isEphemeral, isExpired, secondsNow, tagOf } from './events.ts';
import { FrameLimit } from './FrameLimit.ts';
import { changeGroup, describesGroup, isGroupChange, type RelayGroup } from './relayGroups.ts';

const LONGEST_MESSAGE = 131_072;
const LARGEST_EVENT = 65_536;
const MOST_EVENTS = 500;
const MOST_SUBSCRIPTIONS = 10;
const MOST_FRAMES = 240;
/** In seconds. */
const MOST_AHEAD = 900;
/** In seconds, to both sides: for events that are not kept. */
const MOST_OFF = 60;
/** In seconds: how old, or how far ahead, an answer to a challenge may be. */
const LONGEST_CHALLENGE = 600;
const AUTHENTICATION = 22242;
const GIFT_WRAP = 1059;
const MANAGEMENT_ANSWER = 20300;
const GROUP_METADATA = 39000;
const GROUP_ADMINS = 39001;
const GROUP_MEMBERS = 39002;

/** Always the same, so that the groups still have their author after a restart. */
const RELAY_KEY = new Uint8Array(32).fill(7);

/** Without the optional ones, the relay is as strict as many on the internet. */
export interface RelayOptions {
  /** Where events are kept as JSON lines. */
  file: string;
  tenants: Tenants;
  /**
   * What needs NIP-42: reading gift wraps, if it is missing. Except with `never`, only their receivers can read them.
   */
  authentication?: 'never' | 'for gift wraps' | 'always' | undefined;
  /** How many stored events one filter brings at the most. */
  mostEvents?: number | undefined;
  /** How many seconds an event's date may be ahead. */
  mostAhead?: number | undefined;
  /** How many subscriptions a client can have at once. The relay says so only where this is missing. */
  mostSubscriptions?: number | undefined;
  /** How many frames one address can send in a minute. */
  mostFrames?: number | undefined;
  log?: ((line: string) => void) | undefined;
}

interface Client {
  socket: WebSocket;
  path: string;
  host: string;
  address: string;
  subscriptions: Map<string, Filter[]>;
  challenge: string;
  users: Set<string>;
}

/**
 * A small Nostr relay for development and tests: NIP-01, 09, 11, 29, 40, 42, and hosted circles with their management
 * events. Each path has its own events.
 */
export class Relay {
  readonly sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE });
  readonly publicKey = getPublicKey(RELAY_KEY);
  private readonly stores = new Map<string, EventStore>();
  private readonly clients = new Set<Client>();
  private readonly frameLimit: FrameLimit;

  constructor(private readonly options: RelayOptions) {
    this.frameLimit = new FrameLimit(options.mostFrames ?? MOST_FRAMES);
    if (existsSync(options.file)) this.readFile(options.file);
    this.sockets.on('connection', (socket: WebSocket, request: IncomingMessage) => {
      // No URL here: it fails on "//", and a failure in this place ends the process.
      const [path = ''] = (request.url ?? '').split('?');
      this.accept(socket, path.replace(/^\/+|\/+$/g, ''), request);
    });
  }

  information() {
    const { authentication, mostAhead = MOST_AHEAD, mostEvents = MOST_EVENTS } = this.options;
    const { mostSubscriptions } = this.options;
    return {
      name: 'development relay',
      pubkey: this.publicKey,
      supported_nips: [1, 9, 11, 29, 40, 42],
      limitation: {
        auth_required: authentication === 'always',
        created_at_upper_limit: mostAhead,
        max_limit: mostEvents,
        max_message_length: LONGEST_MESSAGE,
        ...(mostSubscriptions === undefined && { max_subscriptions: MOST_SUBSCRIPTIONS }),
      },
    };
  }

  /** For tests: what the relay holds, the newest first. */
  events(path = ''): readonly Event[] {
    return this.store(path).all();
  }

  /** For tests: cuts every connection, so that clients have to come back. */
  drop(): void {
    for (const { socket } of this.clients) socket.terminate();
  }

  private store(path: string): EventStore {
    const store = this.stores.get(path) ?? new EventStore(this.options.mostEvents ?? MOST_EVENTS);
    this.stores.set(path, store);
    return store;
  }

  /** Leaves out what has been replaced or deleted since, and a last line that was cut off. */
  private readFile(file: string): void {
    for (const line of readFileSync(file, 'utf8').split('\n')) {
      try {
        const [path, event] = JSON.parse(line) as [string, Event];
        if (!isExpired(event)) this.store(path).add(event);
      } catch {}
    }
    const oldestFirst = [...this.stores].flatMap(([path, store]) =>
      store
        .all()
        .toReversed()
        .map((event) => lineOf(path, event)),
    );
    replaceFile(file, oldestFirst.join(''));
  }

  private accept(socket: WebSocket, path: string, { headers, socket: line }: IncomingMessage) {
    const client: Client = {
      socket,
      path,
      host: headers.host ?? '',
      address: line.remoteAddress ?? '',
      subscriptions: new Map(),
      challenge: crypto.randomUUID(),
      users: new Set(),
    };
    this.clients.add(client);
    socket.on('close', () => this.clients.delete(client));
    socket.on('error', () => socket.terminate());
    socket.on('message', (data) => {
      try {
        this.receive(client, String(data));
      } catch (error) {
        send(client, 'NOTICE', `invalid: ${error}`);
      }
    });
    if (path || this.options.authentication !== 'never') send(client, 'AUTH', client.challenge);
  }

  private receive(client: Client, text: string): void {
    this.options.log?.(`${client.path || '/'} ${text.slice(0, 200)}`);
    if (!this.frameLimit.take(client.address)) {
      send(client, 'NOTICE', 'rate limited');
      return;
    }
    const [type, first, ...rest] = JSON.parse(text) as unknown[];
    // No frame of the protocol: only the service of hosted circles knows it.
    if (type === 'PING' && client.path) send(client, 'PONG', first);
    if (type === 'AUTH') this.authenticate(client, first as Event);
    if (type === 'REQ') this.subscribe(client, first as string, rest as Filter[]);
    if (type === 'CLOSE') client.subscriptions.delete(first as string);
    if (type === 'EVENT') this.publish(client, first as Event);
  }

  private authenticate(client: Client, event: Event): void {
    const isRight =
      event.kind === AUTHENTICATION &&
      verifyEvent(event) &&
      tagOf(event, 'challenge') === client.challenge &&
      tagOf(event, 'relay')?.split('/')[2] === client.host;
    const isOfToday = Math.abs(event.created_at - secondsNow()) < LONGEST_CHALLENGE;
    const refusal = isRight
      ? 'invalid: created_at is too far off'
      : 'restricted: wrong relay or key';
    const isKnown = isRight && isOfToday;
    if (isKnown) client.users.add(event.pubkey);
    send(client, 'OK', event.id, isKnown, isKnown ? '' : refusal);
  }

  private subscribe(client: Client, id: string, filters: Filter[]): void {
    if (!filters.every(isFilter)) {
      send(client, 'CLOSED', id, 'invalid: a filter has values of the wrong type');
      return;
    }
    const refusal = this.readingRefusalOf(client, filters);
    if (refusal) {
      send(client, 'CLOSED', id, refusal);
      return;
    }
    const { mostSubscriptions = MOST_SUBSCRIPTIONS } = this.options;
    if (client.subscriptions.size >= mostSubscriptions && !client.subscriptions.has(id)) {
      send(client, 'NOTICE', 'ERROR: too many concurrent REQs');
      return;
    }
    client.subscriptions.set(id, filters);
    const events = this.store(client.path).find(filters, (event) => this.mayRead(client, event));
    for (const event of events) send(client, 'EVENT', id, event);
    send(client, 'EOSE', id);
  }

  private readingRefusalOf({ path, users }: Client, filters: Filter[]): string | undefined {
    const { authentication, tenants } = this.options;
    if (!users.size && (path || authentication === 'always'))
      return 'auth-required: this relay serves known users only';
    const isReceiver = (filter: Filter) => filter['#p']?.every((receiver) => users.has(receiver));
    const wantsOthers = filters.some(
      (filter) => filter.kinds?.includes(GIFT_WRAP) && !isReceiver(filter),
    );
    if (authentication !== 'never' && wantsOthers)
      return 'ERROR: auth-required: gift wraps are for their receivers only';
    return path ? tenants.readingRefusalOf(path, users) : undefined;
  }

  private mayRead({ users }: Client, event: Event): boolean {
    const isForAll = event.kind !== GIFT_WRAP || this.options.authentication === 'never';
    return isForAll || event.tags.some(([name, value = '']) => name === 'p' && users.has(value));
  }

  /** Ends the subscriptions of users who are no longer members. */
  private endReading(path: string): void {
    for (const client of this.clients) {
      if (client.path !== path) continue;
      const refusal = this.options.tenants.readingRefusalOf(path, client.users);
      if (!refusal) continue;
      for (const id of client.subscriptions.keys()) send(client, 'CLOSED', id, refusal);
      client.subscriptions.clear();
    }
  }

  private publish(client: Client, event: Event): void {
    const refusal = this.refusalOf(client, event);
    if (refusal) {
      send(client, 'OK', event?.id ?? '', false, refusal);
      return;
    }
    if (this.answerManagement(client, event)) return;

    const { path } = client;
    if (this.store(path).has(event)) {
      send(client, 'OK', event.id, true, 'duplicate: already have this event');
      return;
    }
    const groupEvents = this.changeGroup(path, event);
    if (typeof groupEvents === 'string') {
      send(client, 'OK', event.id, false, groupEvents);
      return;
    }
    this.keep(path, event);
    send(client, 'OK', event.id, true, '');
    for (const published of [event, ...groupEvents]) this.passOn(path, published);
  }

  private refusalOf({ path, users }: Client, event: Event): string | undefined {
    const { authentication, mostAhead = MOST_AHEAD, tenants } = this.options;
    if (typeof event?.kind !== 'number' || !verifyEvent(event)) {
      return 'invalid: bad event id or signature';
    }
    if (isExpired(event)) return 'invalid: event has expired';
    if (Buffer.byteLength(JSON.stringify(event)) > LARGEST_EVENT) return 'invalid: event too large';
    if (event.created_at > secondsNow() + mostAhead) return 'invalid: created_at too late';
    if (isEphemeral(event.kind) && Math.abs(event.created_at - secondsNow()) > MOST_OFF)
      return 'invalid: ephemeral event expired';
    if (describesGroup(event)) return 'blocked: only this relay describes its groups';
    if (this.store(path).isDeleted(event)) return 'blocked: this event was deleted';
    if (authentication === 'always' && !users.size) {
      return 'auth-required: this relay serves known users only';
    }
    return path ? tenants.refusalOf(path, event) : undefined;
  }

  /** A management event is accepted, never stored, and answered by an event inside a NOTICE. */
  private answerManagement(client: Client, event: Event): boolean {
    const reply = client.path ? this.options.tenants.manage(client.path, event) : undefined;
    if (!reply) return false;
    send(client, 'OK', event.id, true, '');
    const answer = this.sign(MANAGEMENT_ANSWER, [['e', event.id]], JSON.stringify(reply));
    send(client, 'NOTICE', JSON.stringify(answer));
    this.endReading(client.path);
    return true;
  }

  /** Stores the event on disk, before its sender reads that it was accepted. */
  private keep(path: string, event: Event): void {
    if (isEphemeral(event.kind)) return;
    appendFileSync(this.options.file, lineOf(path, event));
    this.store(path).add(event);
  }

  private passOn(path: string, event: Event): void {
    for (const client of this.clients) {
      if (client.path !== path) continue;
      for (const [id, filters] of client.subscriptions) {
        if (matchFilters(filters, event) && this.mayRead(client, event))
          send(client, 'EVENT', id, event);
      }
    }
  }

  /** Returns the events that describe the changed group (none for other events), or the reason for a refusal. */
  private changeGroup(path: string, event: Event): Event[] | string {
    if (!isGroupChange(event)) return [];
    const id = tagOf(event, 'h');
    if (!id) return 'invalid: no group is named';
    const group = changeGroup(this.readGroup(path, id), id, event);
    if (typeof group === 'string') return group;
    const members = [...group.members].map((member) => ['p', member]);
    const made = [
      this.signGroup(path, GROUP_METADATA, id, group.metadata),
      this.signGroup(path, GROUP_ADMINS, id, [...group.admins.values()]),
      this.signGroup(path, GROUP_MEMBERS, id, members),
    ];
    for (const description of made) this.keep(path, description);
    return made;
  }

  private readGroup(path: string, id: string): RelayGroup | undefined {
    const tagsOf = (kind: number) =>
      this.store(path).latest(kind, this.publicKey, id)?.tags.slice(1);
    const metadata = tagsOf(GROUP_METADATA);
    if (!metadata) return undefined;
    const admins = tagsOf(GROUP_ADMINS) ?? [];
    const members = tagsOf(GROUP_MEMBERS) ?? [];
    return {
      metadata,
      admins: new Map(admins.map((tag) => [tag[1] ?? '', tag])),
      members: new Set(members.map(([, member = '']) => member)),
    };
  }

  private signGroup(path: string, kind: number, id: string, tags: string[][]): Event {
    const last = this.store(path).latest(kind, this.publicKey, id)?.created_at ?? 0;
    return this.sign(kind, [['d', id], ...tags], '', Math.max(secondsNow(), last + 1));
  }

  private sign(kind: number, tags: string[][], content: string, created_at = secondsNow()): Event {
    return finalizeEvent({ kind, created_at, tags, content }, RELAY_KEY);
  }
}

/** A filter with values of the wrong type would fail later, when another client publishes an event. */
function isFilter(filter: unknown): boolean {
  const isRight = ([name, value]: [string, unknown]) => {
    if (name === 'search') return typeof value === 'string';
    if (['since', 'until', 'limit'].includes(name)) return Number.isInteger(value);
    const type = name === 'kinds' ? 'number' : 'string';
    return Array.isArray(value) && value.every((one) => typeof one === type);
  };
  return filter instanceof Object && Object.entries(filter).every(isRight);
}

function lineOf(path: string, event: Event): string {
  return `${JSON.stringify([path, event])}\n`;
}

function send({ socket }: Client, ...frame: unknown[]): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame));
}
