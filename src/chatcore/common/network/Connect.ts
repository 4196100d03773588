import type { Event } from '../../../nostr/Event.ts';
import type { Filter } from '../../../nostr/Filter.ts';
import { generate64RandomHexChars } from '../../../nostr/Keychain.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import { isHidden } from '../../../platform/whenHidden.ts';
import { whenNetworkChanges } from '../../../platform/whenNetworkChanges.ts';
import type { ConnectStatus } from './ConnectStatus.ts';
import { ConnectLatencyHelper } from './connect/ConnectLatencyHelper.ts';
import type { ConnectNeeds } from './connect/ConnectNeeds.ts';
import { Conversation } from './connect/Conversation.ts';
import { type ISocket, RelaySocket, type SocketOwner } from './connect/RelaySocket.ts';
import type { EoseCallBack, EventCallBack, SubscriptionOptions } from './connect/Subscriptions.ts';
import { isRelayUrl } from './isRelayUrl.ts';
import { publicRelays, RelayKind } from './RelayKind.ts';

const HEARTBEAT = 5000;
const LONGEST_WAIT = 10_000;
/**
 * In milliseconds: after so long without a word a relay is asked whether it is still there. Networks drop connections, and
 * neither side is told. Each question wakes a phone's radio for some seconds.
 */
const LONGEST_SILENCE = { seen: 25_000, hidden: 60_000, sent: 2000 };
/** In letters for each millisecond. The question after a large event waits until that has gone. */
const SLOWEST_NETWORK = 5;

export type ConnectStatusListener = (
  relay: string,
  status: ConnectStatus,
  relayKinds: readonly RelayKind[],
) => void;

/** Where an event goes to. */
export interface Receivers {
  toRelays?: string[];
  relayKinds?: RelayKind[];
  /** The event is useless later, as a call's: if the connection is lost, it fails and is not sent again. */
  isForNow?: boolean;
}

/** A user's relays, and all that goes there and comes from there. Once closed it stays closed. */
export class Connect {
  /** Gets the notices of relays, which belong to no event and no subscription. */
  noticeCallBack: ((notice: string, relay: string) => void) | undefined;
  /** Gets the reason why a relay has refused an event or a subscription. `eventId` may be the subscription's id. */
  relayOkErrorHandler: ((result: OKEvent, relay: string) => void) | undefined;

  private readonly sockets = new Map<string, RelaySocket>();
  private readonly connectStatusListeners = new Set<ConnectStatusListener>();
  /** Called whenever a relay opens or is given up. */
  private readonly waiting = new Set<() => void>();
  /** How many errands need each temporary relay. */
  private readonly errands = new Map<string, number>();
  private readonly conversation: Conversation;
  private readonly latencyHelper: ConnectLatencyHelper;
  private readonly heartbeatTimer = setInterval(() => this.beat(), HEARTBEAT);
  private readonly leaveNetwork = whenNetworkChanges(() => this.resetConnection());
  private readonly socketOwner: SocketOwner;
  private isClosed = false;

  constructor(private readonly needs: ConnectNeeds) {
    const lines = {
      isOpen: (relay: string) => this.sockets.get(relay)?.isOpen ?? false,
      mayKnowUser: (relay: string) => this.isLasting(relay),
      limitsOf: (relay: string) => needs.aboutRelays.limitsOf(relay),
      send: (relay: string, frame: string) => this.sockets.get(relay)?.send(frame) ?? false,
    };
    this.conversation = new Conversation(lines, needs, {
      noticed: (notice, relay) => this.noticeCallBack?.(notice, relay),
      refused: (result, relay) => this.relayOkErrorHandler?.(result, relay),
      missed: (relay) => lines.isOpen(relay) && this.resetConnection([relay]),
    });
    this.latencyHelper = new ConnectLatencyHelper(this.sockets, needs.openSocket);
    this.socketOwner = {
      openSocket: needs.openSocket,
      opened: (relay) => {
        this.conversation.opened(relay);
        if (this.isLasting(relay)) void needs.aboutRelays.read(relay);
      },
      received: (relay, frame) => {
        if (!this.latencyHelper.takeAnswer(relay, frame)) this.conversation.received(relay, frame);
      },
      lost: (relay) => this.lost(relay),
      statusChanged: (relay, socket) => this.statusChanged(relay, socket),
    };
  }

  get webSockets(): ReadonlyMap<string, ISocket> {
    return this.sockets;
  }

  /** Returns whether one of them is open after the first attempts. Relays that are not temporary are tried again. */
  async connectRelays(relays: string[], relayKind: RelayKind): Promise<boolean> {
    if (!relays.length) return true;
    const attempts = relays.map(async (relay) => {
      if (!(await this.connect(relay, relayKind))) throw new Error(`${relay} does not answer`);
      return true;
    });
    const first = Promise.any(attempts).catch(() => false);
    const isConnected = (await inTime(first, LONGEST_WAIT)) ?? false;
    if (!isConnected && relayKind === RelayKind.temp) this.closeTempConnects(relays);
    return isConnected;
  }

  /** Returns whether the relay is open, once the running attempt has ended. */
  async connect(relay: string, relayKind: RelayKind): Promise<boolean> {
    if (!relay || this.isClosed) return false;
    const socket = this.sockets.get(relay) ?? new RelaySocket(relay, this.socketOwner);
    this.sockets.set(relay, socket);
    socket.want(relayKind);
    return socket.outcome;
  }

  /** Drops a role, and closes the relays that have no other. */
  closeConnects(relays: string[], relayKind: RelayKind): void {
    for (const relay of relays) {
      const socket = this.sockets.get(relay);
      socket?.drop(relayKind);
      if (socket && !socket.relayKinds.length) this.closeConnect(relay);
    }
  }

  closeTempConnects(relays: string[]): void {
    this.closeConnects(relays, RelayKind.temp);
  }

  /** Keeps relays connected while `errand` runs. Several errands may need the same ones. */
  async forErrand<Result>(relays: string[], errand: () => Promise<Result>): Promise<Result> {
    const temporary = relays.filter((relay) => !this.isLasting(relay));
    const count = (relay: string, change: number) => {
      const errands = (this.errands.get(relay) ?? 0) + change;
      this.errands.set(relay, errands);
      return errands;
    };
    for (const relay of temporary) count(relay, 1);
    try {
      await this.connectRelays(temporary, RelayKind.temp);
      return await errand();
    } finally {
      this.closeTempConnects(temporary.filter((relay) => count(relay, -1) === 0));
    }
  }

  closeConnect(relay: string): void {
    const socket = this.sockets.get(relay);
    this.sockets.delete(relay);
    socket?.close();
    this.lookAgain();
  }

  /** Ends all connections for good. Everything that waits for an answer fails. */
  closeAllConnects(): void {
    this.isClosed = true;
    clearInterval(this.heartbeatTimer);
    this.leaveNetwork();
    for (const relay of [...this.sockets.keys()]) this.closeConnect(relay);
    this.conversation.close();
  }

  /** Closes the sockets of these relays and opens new ones. Without a list: of all relays. */
  resetConnection(relays: Iterable<string> = this.sockets.keys()): void {
    for (const relay of [...relays]) this.sockets.get(relay)?.open();
  }

  /** Returns the open relays with one of these roles, the longest connected first. */
  relays(relayKinds: RelayKind[] = [RelayKind.general]): string[] {
    const open = [...this.sockets].filter(
      ([, socket]) => socket.isOpen && socket.relayKinds.some((kind) => relayKinds.includes(kind)),
    );
    return open.map(([relay]) => relay);
  }

  addConnectStatusListener(listener: ConnectStatusListener): void {
    this.connectStatusListeners.add(listener);
  }

  removeConnectStatusListener(listener: ConnectStatusListener): void {
    this.connectStatusListeners.delete(listener);
  }

  /** Resolves when the relay is open, or given up. Without a relay: the first one with this role. */
  waitForRelayConnection(wanted: { relay?: string; relayKind?: RelayKind }): Promise<boolean> {
    const { relayKind } = wanted;
    const hasRole = (socket: ISocket) => !relayKind || socket.relayKinds.includes(relayKind);
    const relay = wanted.relay || [...this.sockets].find(([, socket]) => hasRole(socket))?.[0];
    return new Promise((resolve) => {
      const look = () => {
        const socket = this.sockets.get(relay ?? '');
        if (socket && !(socket.isOpen && hasRole(socket))) return;
        this.waiting.delete(look);
        resolve(socket !== undefined);
      };
      this.waiting.add(look);
      look();
    });
  }

  /** Asks once for what relays have: those that are named, or the circle's. Returns the subscription's id. */
  addSubscription(
    filters: Filter[],
    callBack: EventCallBack,
    { relays = [], eoseCallBack }: { relays?: string[]; eoseCallBack?: EoseCallBack } = {},
  ): string {
    const named = relays.filter(isRelayUrl);
    const asked = named.length ? named : this.relays([RelayKind.general, RelayKind.circleRelay]);
    if (!asked.length) {
      eoseCallBack?.({ eventId: '', status: false, message: 'no relays connected' }, '', []);
      return '';
    }
    const filtersByRelay = Object.fromEntries(asked.map((relay) => [relay, filters]));
    return this.addSubscriptions(filtersByRelay, callBack, { eoseCallBack });
  }

  /** Returns the subscription's id, which is the same on all relays. */
  addSubscriptions(
    filtersByRelay: Record<string, Filter[]>,
    callBack: EventCallBack,
    options: SubscriptionOptions = {},
  ): string {
    const id = generate64RandomHexChars();
    this.conversation.subscriptions.add(id, filtersByRelay, callBack, options);
    return id;
  }

  /** Ends the subscription on this relay, or on all relays if none is named. */
  closeRequests(subscriptionId: string, relay?: string): void {
    this.conversation.subscriptions.closeRequests(subscriptionId, relay);
  }

  /**
   * Sends to the named relays, or else to the open ones with these roles. Returns the answer of the first relay that
   * accepts the event, or of the last one if all refuse it.
   */
  sendEvent(
    event: Event,
    { toRelays = [], relayKinds = publicRelays, isForNow }: Receivers = {},
  ): Promise<OKEvent> {
    const relays = toRelays.length ? toRelays : this.relays(relayKinds);
    const silence = LONGEST_SILENCE.sent + event.content.length / SLOWEST_NETWORK;
    setTimeout(() => this.checkSilent(silence, relays), silence);
    return this.conversation.publishing.send(event, relays, isForNow);
  }

  testRelayLatency(relay: string, timeout?: number): Promise<number | undefined> {
    return this.latencyHelper.testRelayLatency(relay, timeout);
  }

  /** Called when the user comes back to the app: the phone may have cut the connections meanwhile. */
  checkAndReconnectIfNeeded(): Promise<void> {
    return this.latencyHelper.checkAndReconnectIfNeeded();
  }

  /** Asks relays that have said nothing for so many milliseconds for a sign of life, and calls those anew that give none. */
  checkSilent(silence: number, relays: Iterable<string> = this.sockets.keys()): void {
    // Whoever leaves the circle does not wait for it.
    this.latencyHelper.checkSilent(silence, relays).catch(console.error);
  }

  /** Returns whether the relay is wanted for more than an errand. */
  private isLasting(relay: string): boolean {
    const { relayKinds = [] } = this.sockets.get(relay) ?? {};
    return relayKinds.some((kind) => kind !== RelayKind.temp);
  }

  private statusChanged(relay: string, { status, relayKinds }: ISocket): void {
    if (!this.sockets.has(relay)) return;
    for (const listener of [...this.connectStatusListeners]) {
      const tell = async () => listener(relay, status, relayKinds);
      this.needs.work.start('Hearing of a relay', tell());
    }
    this.lookAgain();
  }

  private lost(relay: string): void {
    const socket = this.sockets.get(relay);
    // At the end of the map: the others are connected longer now.
    if (socket && this.sockets.delete(relay)) this.sockets.set(relay, socket);
    this.conversation.lost(relay);
  }

  private beat(): void {
    const { hidden, seen } = LONGEST_SILENCE;
    this.checkSilent(0, this.conversation.beat());
    this.checkSilent(isHidden() ? hidden : seen);
  }

  private lookAgain(): void {
    for (const look of [...this.waiting]) look();
  }
}
