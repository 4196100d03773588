import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import type { Signer } from '../../nostr/Signer.ts';
import {
  NIP46Command,
  Nip46,
  REMOTE_SIGNING,
  type RemoteSignerConnection,
} from '../../nostr/signers/Nip46.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { Failure } from '../../platform/Failure.ts';
import { ClosedError } from '../../platform/OpenDatabase.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';
import { Connect } from '../common/network/Connect.ts';
import { ConnectStatus } from '../common/network/ConnectStatus.ts';
import { EventCache } from '../common/network/EventCache.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import { RunningWork } from '../common/thread/RunningWork.ts';
import { NIP46ConnectionStatus } from './NIP46ConnectionStatus.ts';

/** In seconds. The signer's clock may be slow. */
const CLOCK_DIFFERENCE = 600;
const PATIENCE = 30_000;
const REPETITION_DELAY = 3000;
const PATIENCE_WITH_PEOPLE = 120_000;
/** In milliseconds. A signer that takes longer is asking a person. */
const QUICK = 3000;

interface Request {
  readonly event: Event;
  answer(result: string): void;
  fail(error: Error): void;
}

/** Requests to a remote signer and its answers, over relays that are only for this. */
export class RemoteSignerSession {
  readonly status = new ValueNotifier<NIP46ConnectionStatus>(NIP46ConnectionStatus.connecting);
  private readonly pendingRequests = new Map<string, Request>();
  private readonly work = new RunningWork();
  private readonly connect: Connect;
  /** The signer has answered a request. Before that, it may refuse only because it does not know us yet. */
  private isAccepted = false;

  /** `client` holds a key that is only for speaking with the signer. */
  constructor(
    private readonly connection: RemoteSignerConnection,
    private readonly client: Signer,
    { openSocket, nostr }: Pick<CoreNeeds, 'openSocket' | 'nostr'>,
  ) {
    this.connect = new Connect({
      openSocket,
      readFrames: nostr.readFrames,
      signer: client,
      eventCache: new EventCache(),
      work: this.work,
    });
    this.connect.addConnectStatusListener((relay, status) => this.relayChanged(relay, status));
    const connecting = this.connect.connectRelays(connection.relays, RelayKind.remoteSigner);
    this.work.start('Connecting to the signer', connecting);
  }

  async sendConnect(): Promise<void> {
    const { remotePubkey, secret } = this.connection;
    const result = await this.askPeople(NIP46Command.connect(remotePubkey, secret));
    if (result !== 'ack' && result !== secret)
      throw new Failure('SignerLinkError', 'The signer does not know this link');
  }

  /** For requests that a person may have to approve: it waits longer, and `status` says so. */
  async askPeople(command: NIP46Command): Promise<string> {
    const hint = setTimeout(() => this.showWaiting(), QUICK);
    try {
      return await this.sendToRemoteSigner(command, PATIENCE_WITH_PEOPLE);
    } finally {
      clearTimeout(hint);
      if (this.status.value === NIP46ConnectionStatus.waitingForSigning) {
        this.status.value = NIP46ConnectionStatus.connected;
      }
    }
  }

  /** Waits for the signer's relays, and for its answer. */
  async sendToRemoteSigner(command: NIP46Command, patience = PATIENCE): Promise<string> {
    const id = generate64RandomHexChars();
    const { remotePubkey } = this.connection;
    const event = await Nip46.encode({ id, remotePubkey, command }, this.client);
    if (this.work.signal.aborted) throw new ClosedError('You have logged out.');
    const result = new Promise<string>((answer, fail) => {
      this.pendingRequests.set(id, { event, answer, fail });
    });
    const limit = setTimeout(() => {
      const late = new Failure('SilentSignerError', 'The signer does not answer');
      this.pendingRequests.get(id)?.fail(late);
    }, patience);
    this.send(event, this.connect.relays([RelayKind.remoteSigner]));
    try {
      return await result;
    } finally {
      clearTimeout(limit);
      this.pendingRequests.delete(id);
    }
  }

  checkAndReconnectIfNeeded(): Promise<void> {
    return this.connect.checkAndReconnectIfNeeded();
  }

  resetConnection(): void {
    this.connect.resetConnection();
  }

  /** Ends the session. Requests that still wait fail. */
  async close(): Promise<void> {
    this.connect.closeAllConnects();
    const error = new ClosedError('You have logged out.');
    for (const request of this.pendingRequests.values()) request.fail(error);
    await this.work.end(0);
  }

  private relayChanged(relay: string, status: ConnectStatus): void {
    if (status === ConnectStatus.open) this.opened(relay);
    const { connected, connecting, disconnected } = NIP46ConnectionStatus;
    const isOpen = this.connect.relays([RelayKind.remoteSigner]).length > 0;
    const otherwise = status === ConnectStatus.connecting ? connecting : disconnected;
    this.status.value = isOpen ? connected : otherwise;
  }

  /** Relays keep nothing for a signer: what it has not answered is sent again. */
  private opened(relay: string): void {
    const since = currentUnixTimestampSeconds() - CLOCK_DIFFERENCE;
    const filter = { kinds: [REMOTE_SIGNING], '#p': [this.client.publicKey], since };
    const isOpen = () => this.connect.webSockets.get(relay)?.status === ConnectStatus.open;
    const askAgain = this.work.later(() => isOpen() && this.opened(relay), REPETITION_DELAY);
    const id = this.connect.addSubscriptions(
      { [relay]: [filter] },
      (event) => this.receive(event),
      {
        closeSubscription: false,
        closedCallBack: askAgain,
        eoseCallBack: ({ status }) => {
          if (status) return;
          this.connect.closeRequests(id);
          askAgain();
        },
      },
    );
    for (const { event } of this.pendingRequests.values()) this.send(event, [relay]);
  }

  private send(event: Event, toRelays: string[]): void {
    if (toRelays.length) {
      this.work.start('Asking the signer', this.connect.sendEvent(event, { toRelays }));
    }
  }

  private async receive(event: Event): Promise<void> {
    if (event.pubkey !== this.connection.remotePubkey) return;
    const { id, result, error } = await Nip46.decode(event, this.client);
    const request = this.pendingRequests.get(id);
    if (result === 'auth_url') {
      this.showWaiting();
    } else if (typeof result === 'string' && !error) {
      this.isAccepted = true;
      request?.answer(result);
    } else {
      const cause = new Failure('RefusedBySignerError', 'The signer refuses to do this');
      request?.fail(this.isAccepted ? new Unreadable(cause.message, { cause }) : cause);
    }
  }

  private showWaiting(): void {
    const { connected, waitingForSigning } = NIP46ConnectionStatus;
    if (this.status.value === connected) this.status.value = waitingForSigning;
  }
}
