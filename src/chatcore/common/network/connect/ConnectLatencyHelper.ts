import { asksForLess } from '../../../../nostr/asksForLess.ts';
import { frames } from '../../../../nostr/frames.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { withResolvers } from '../../../../platform/threads/withResolvers.ts';
import { frameHead } from './frameHead.ts';
import { isManagementAnswer } from './managementAnswer.ts';
import type { RelaySocket } from './RelaySocket.ts';

const PATIENCE = 2000;
/**
 * For a relay or network that is slow, as while photos are on their way. If nothing comes by then, people read that there
 * is no connection.
 */
const LONGEST_PATIENCE = 10_000;

/** A question to which every relay has an answer: some don't know the frame PING, and don't say so. */
const QUESTION = 'still there';
const NOTHING = { ids: ['0'.repeat(64)], limit: 1 };

/** A new socket on which the relay has answered. */
interface Call {
  readonly latency: number;
  readonly socket: WebSocket;
  /** The last word beside the answer: a relay may want to know who calls. It could send others without end. */
  readonly lastWord: MessageEvent | undefined;
}

/** Measures how long relays take to answer, and replaces sockets on which no answer comes. */
export class ConnectLatencyHelper {
  private readonly pendingPings = new Map<string, () => void>();
  private readonly checkingRelays = new Set<string>();
  /** By relay: how long it may take to answer before it is called anew. */
  private readonly patience = new Map<string, number>();

  constructor(
    private readonly sockets: ReadonlyMap<string, RelaySocket>,
    private readonly openSocket: (url: string) => Promise<WebSocket>,
  ) {}

  /** Returns milliseconds, or nothing if no answer comes in time. Opens a socket for a relay that has none. */
  async testRelayLatency(relay: string, timeout = PATIENCE): Promise<number | undefined> {
    const socket = this.sockets.get(relay);
    if (!socket?.isOpen) return this.callAndPing(relay, timeout);
    const { promise: isAnswered, resolve: answer } = withResolvers();
    this.pendingPings.set(relay, answer);
    const latency = await ping(socket, isAnswered, timeout);
    if (this.pendingPings.get(relay) === answer) this.pendingPings.delete(relay);
    return latency;
  }

  /** Returns whether the frame is only the answer to a question of this class. Then no worker has to read it. */
  takeAnswer(relay: string, frame: string): boolean {
    const answer = this.pendingPings.get(relay);
    const isForUs = frameHead(frame).subscriptionId === QUESTION;
    if (!answer || !isAnswer(frame)) return isForUs;
    this.pendingPings.delete(relay);
    answer();
    // A relay that gets too much has dropped more than the question.
    return isForUs || !asksForLess(frame);
  }

  /** Called when the user comes back to the app. No relay waits for the answer of another one. */
  async checkAndReconnectIfNeeded(): Promise<void> {
    await Promise.all([...this.sockets].map(([relay, socket]) => this.check(relay, socket)));
  }

  /** Checks those of the relays that have said nothing for so many milliseconds. */
  async checkSilent(silence: number, relays: Iterable<string>): Promise<void> {
    const longAgo = performance.now() - silence;
    const checks = [...relays].map(async (relay) => {
      const socket = this.sockets.get(relay);
      if (socket?.isOpen && socket.lastHeardAt <= longAgo) await this.check(relay, socket);
    });
    await Promise.all(checks);
  }

  /** Calls a silent relay anew. The socket stays on which it speaks first: it may only be slow, or the network. */
  private async check(relay: string, socket: RelaySocket): Promise<void> {
    if (!socket.isOpen) return socket.open();
    if (this.checkingRelays.has(relay)) return;
    this.checkingRelays.add(relay);
    const askedAt = performance.now();
    // A relay that nobody wants any more is not called.
    const isSilent = () => this.sockets.has(relay) && socket.lastHeardAt < askedAt;
    const latency = await this.testRelayLatency(relay, this.patience.get(relay) ?? PATIENCE);
    const call = isSilent() ? await this.call(relay, LONGEST_PATIENCE) : undefined;
    if (isSilent()) {
      socket.open(call?.socket);
      if (call?.lastWord) call.socket.onmessage?.(call.lastWord);
    } else {
      call?.socket.close();
      const isSlow = latency === undefined;
      this.patience.set(relay, isSlow ? LONGEST_PATIENCE : Math.max(PATIENCE, 2 * latency));
    }
    this.checkingRelays.delete(relay);
  }

  private async callAndPing(relay: string, timeout: number): Promise<number | undefined> {
    const call = await this.call(relay, timeout);
    call?.socket.close();
    return call?.latency;
  }

  /** Returns nothing if no answer comes in time, neither to the call nor to the question. */
  private async call(relay: string, timeout: number): Promise<Call | undefined> {
    const opening = this.openSocket(relay);
    const call = await ask(opening, timeout).catch(() => undefined);
    if (!call) opening.then((socket) => socket.close()).catch(() => {});
    return call;
  }
}

async function ask(opening: Promise<WebSocket>, timeout: number): Promise<Call | undefined> {
  const socket = await inTime(opening.then(opened), timeout);
  if (!socket) return undefined;
  let lastWord: MessageEvent | undefined;
  const isAnswered = new Promise<void>((resolve) => {
    socket.onmessage = (message) => {
      if (isAnswer(String(message.data))) resolve();
      else lastWord = message;
    };
  });
  const latency = await ping(socket, isAnswered, timeout);
  socket.onmessage = null;
  return latency === undefined ? undefined : { lastWord, latency, socket };
}

async function ping(
  socket: { send(frame: string): unknown },
  isAnswered: Promise<void>,
  timeout: number,
): Promise<number | undefined> {
  const start = performance.now();
  socket.send(JSON.stringify(['PING', String(Date.now() * 1000)]));
  socket.send(frames.request(QUESTION, [NOTHING]));
  const latency = await inTime(
    isAnswered.then(() => Math.round(performance.now() - start)),
    timeout,
  );
  socket.send(frames.close(QUESTION));
  return latency;
}

function opened(socket: WebSocket): Promise<WebSocket> {
  return new Promise((resolve, reject) => {
    socket.onopen = () => resolve(socket);
    socket.onclose = reject;
  });
}

/** Relays that do not know the frame PING may complain, and that is an answer too. */
function isAnswer(frame: string): boolean {
  if (frame === 'PONG' || frameHead(frame).subscriptionId === QUESTION) return true;
  if (!/^\s*\[\s*"(PONG|NOTICE)"/.test(frame)) return false;
  try {
    const [type, notice] = JSON.parse(frame);
    return type === 'PONG' || !isManagementAnswer(notice);
  } catch {
    return false;
  }
}
