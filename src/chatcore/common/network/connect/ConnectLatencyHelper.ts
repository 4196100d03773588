import { asksForLess } from '../../../../nostr/asksForLess.ts';
import { frames } from '../../../../nostr/frames.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';
import { withResolvers } from '../../../../platform/threads/withResolvers.ts';
import { frameHead } from './frameHead.ts';
import { isManagementAnswer } from './managementAnswer.ts';
import type { RelaySocket } from './RelaySocket.ts';

const PATIENCE = 2000;
const PATIENCE_AFTER_SILENCE = 3000;
/** Networks drop connections on which nothing happens, and neither side is told. */
const LONGEST_SILENCE = 60_000;

/** A question to which every relay has an answer: some don't know the frame PING, and don't say so. */
const QUESTION = 'still there';
const NOTHING = { ids: ['0'.repeat(64)], limit: 1 };

/** Measures how long relays take to answer, and replaces sockets on which no answer comes. */
export class ConnectLatencyHelper {
  private readonly pendingPings = new Map<string, () => void>();
  private readonly checkingRelays = new Set<string>();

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

  /** Called when the user comes back to the app. Replaces each dead socket without waiting for the other relays. */
  async checkAndReconnectIfNeeded(): Promise<void> {
    const check = async ([relay, socket]: [string, RelaySocket]) => {
      if (!(await this.answers(relay, socket, PATIENCE))) socket.open();
    };
    await Promise.all([...this.sockets].map(check));
  }

  /** Checks relays that have not answered something, or have been silent for long. */
  async checkSilent(unanswering: Set<string>): Promise<void> {
    const longAgo = performance.now() - LONGEST_SILENCE;
    const check = async ([relay, socket]: [string, RelaySocket]) => {
      const isSuspect = unanswering.has(relay) || socket.lastHeardAt < longAgo;
      if (!isSuspect || !socket.isOpen || this.checkingRelays.has(relay)) return;
      this.checkingRelays.add(relay);
      if (!(await this.answers(relay, socket, PATIENCE_AFTER_SILENCE))) socket.open();
      this.checkingRelays.delete(relay);
    };
    await Promise.all([...this.sockets].map(check));
  }

  /** Returns whether the relay sends anything: a busy one answers late. */
  private async answers(relay: string, socket: RelaySocket, timeout: number): Promise<boolean> {
    if (!socket.isOpen) return false;
    const start = performance.now();
    const latency = await this.testRelayLatency(relay, timeout);
    return socket.isOpen && (latency !== undefined || socket.lastHeardAt > start);
  }

  private async callAndPing(relay: string, timeout: number): Promise<number | undefined> {
    const opening = this.openSocket(relay);
    try {
      const socket = await inTime(opening.then(opened), timeout);
      if (!socket) return undefined;
      const isAnswered = new Promise<void>((resolve) => {
        socket.onmessage = ({ data }) => isAnswer(String(data)) && resolve();
      });
      return await ping(socket, isAnswered, timeout);
    } catch {
      return undefined;
    } finally {
      opening.then((socket) => socket.close()).catch(() => {});
    }
  }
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
