import { ConnectStatus } from '../ConnectStatus.ts';
import { RelayKind } from '../RelayKind.ts';

const RETRY_DELAY = 3000;
/** On networks that drop all packets, browsers wait for minutes. */
const LONGEST_ATTEMPT = 30_000;
/**
 * In letters: far more than relays let through. A packed frame of some kilobytes can have millions, and each copy of it
 * takes as much memory again.
 */
const LONGEST_FRAME = 5_000_000;

/** What others see of the way to a relay. */
export interface ISocket {
  readonly status: ConnectStatus;
  readonly relayKinds: readonly RelayKind[];
}

/** Hears of what happens on the way to a relay. */
export interface SocketOwner {
  openSocket(url: string): Promise<WebSocket>;
  statusChanged(relay: string, socket: ISocket): void;
  opened(relay: string): void;
  received(relay: string, frame: string): void;
  /** Called when an open socket is lost. The relay has forgotten the subscriptions, and who the user is. */
  lost(relay: string): void;
}

/**
 * The way to one relay, which comes back by itself until it is closed:
 *
 *     connecting → open → connecting, when the socket is lost
 *     connecting → closed, when the attempt fails
 *
 * and three seconds later the next attempt.
 */
export class RelaySocket implements ISocket {
  status: ConnectStatus = ConnectStatus.closed;
  relayKinds: RelayKind[] = [];
  /** Resolves when the running attempt has ended, with whether the relay is open. False between two attempts. */
  outcome = Promise.resolve(false);
  /** When the relay has last said something, by `performance.now()`. */
  lastHeardAt = 0;
  private isOver = false;
  private endAttempt: ((isOpen: boolean) => void) | undefined;
  private opening: Promise<WebSocket> | undefined;
  private socket: WebSocket | undefined;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly relay: string,
    private readonly owner: SocketOwner,
  ) {}

  /** The browser may know that a socket is gone before it says so. */
  get isOpen(): boolean {
    return this.status === ConnectStatus.open && this.socket?.readyState === ConnectStatus.open;
  }

  /** Returns whether the frame could be sent. */
  send(frame: string): boolean {
    if (!this.isOpen) return false;
    this.socket?.send(frame);
    return true;
  }

  /** Adds a role, and begins an attempt if none runs or is planned. */
  want(relayKind: RelayKind): void {
    const isNew = !this.relayKinds.includes(relayKind);
    if (isNew) this.relayKinds = [...this.relayKinds, relayKind];
    if (this.status === ConnectStatus.closed && !this.retryTimer) this.open();
    // Listeners for relays with this role have not heard of this one yet.
    else if (isNew && this.isOpen) this.owner.statusChanged(this.relay, this);
  }

  drop(relayKind: RelayKind): void {
    const dropped: RelayKind[] = [relayKind, RelayKind.temp];
    this.relayKinds = this.relayKinds.filter((kind) => !dropped.includes(kind));
  }

  /** Begins an attempt, or changes to a socket that is open already. The existing one is closed. */
  open(next?: WebSocket): void {
    this.leaveSocket(ConnectStatus.connecting);
    if (!this.endAttempt) {
      this.outcome = new Promise((resolve) => {
        this.endAttempt = resolve;
      });
    }
    // A listener may have closed the relay when the status changed.
    if (this.isOver) {
      next?.close();
      return;
    }
    const opening = next ? Promise.resolve(next) : this.owner.openSocket(this.relay);
    this.opening = opening;
    const isCurrent = () => this.opening === opening;
    if (next) this.listen(next, isCurrent);
    else
      opening.then(
        (socket) => isCurrent() && this.listen(socket, isCurrent),
        () => isCurrent() && this.failed(),
      );
  }

  /** For good. */
  close(): void {
    this.isOver = true;
    this.leaveSocket(ConnectStatus.closed);
    this.settle(false);
  }

  private listen(socket: WebSocket, isCurrent: () => boolean): void {
    this.socket = socket;
    const limit = setTimeout(() => socket.close(), LONGEST_ATTEMPT);
    const opened = () => {
      clearTimeout(limit);
      if (isCurrent()) this.opened();
      else socket.close();
    };
    socket.onopen = opened;
    socket.onmessage = ({ data }) => {
      if (!isCurrent() || typeof data !== 'string' || data.length > LONGEST_FRAME) return;
      this.lastHeardAt = performance.now();
      this.owner.received(this.relay, data);
    };
    socket.onclose = () => {
      clearTimeout(limit);
      if (!isCurrent()) return;
      if (this.status === ConnectStatus.open) this.dropped();
      else this.failed();
    };
    if (socket.readyState === ConnectStatus.open) opened();
  }

  private opened(): void {
    this.settle(true);
    this.lastHeardAt = performance.now();
    this.status = ConnectStatus.open;
    this.owner.opened(this.relay);
    this.owner.statusChanged(this.relay, this);
  }

  private dropped(): void {
    this.leaveSocket(ConnectStatus.connecting);
    this.retryTimer = setTimeout(() => this.open(), RETRY_DELAY);
  }

  private failed(): void {
    this.leaveSocket(ConnectStatus.closed);
    this.settle(false);
    // A relay for a single errand is not tried again.
    if (this.relayKinds.every((kind) => kind === RelayKind.temp)) return;
    this.retryTimer = setTimeout(() => this.open(), RETRY_DELAY);
  }

  /** A socket that is still on its way is closed when it is there. */
  private leaveSocket(status: ConnectStatus): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
    this.opening?.then((socket) => socket.close()).catch(() => {});
    this.opening = undefined;
    this.socket = undefined;
    const { status: before } = this;
    this.status = status;
    if (status !== before) this.owner.statusChanged(this.relay, this);
    if (before !== ConnectStatus.open) return;
    this.outcome = Promise.resolve(false);
    this.owner.lost(this.relay);
  }

  private settle(isOpen: boolean): void {
    this.endAttempt?.(isOpen);
    this.endAttempt = undefined;
  }
}
