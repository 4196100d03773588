import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import { failureOf } from '../../nostr/failureOf.ts';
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
import { AboutRelays } from '../common/network/AboutRelays.ts';
import { Connect } from '../common/network/Connect.ts';
import { ConnectStatus } from '../common/network/ConnectStatus.ts';
import { EventCache } from '../common/network/EventCache.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import { RunningWork } from '../common/thread/RunningWork.ts';
import { NIP46ConnectionStatus } from './NIP46ConnectionStatus.ts';
import { SignerRequest } from './SignerRequest.ts';

/** In seconds. The signer's clock may be slow. */
const CLOCK_DIFFERENCE = 600;
const PATIENCE = 30_000;
const REPETITION_DELAY = 3000;
const PATIENCE_WITH_PEOPLE = 120_000;
/** In milliseconds. A signer that takes longer is asking a person. */
const QUICK = 3000;

export interface SignerNeeds extends Pick<CoreNeeds, 'httpFetch' | 'openSocket' | 'nostr'> {
  /** The web page on which the signer wants people to approve a request, as long as it waits for that. */
  readonly signerPage: ValueNotifier<string | undefined>;
}

/** Requests to a remote signer and its answers, over relays that are only for this. */
export class RemoteSignerSession {
  readonly status = new ValueNotifier<NIP46ConnectionStatus>(NIP46ConnectionStatus.connecting);
  private readonly pendingRequests = new Map<string, SignerRequest>();
  /** The newest on each relay, by its address. */
  private readonly subscriptions = new Map<string, string>();
  private readonly work = new RunningWork();
  private readonly connect: Connect;
  /** The signer has answered a request. Before that, it may refuse only because it does not know us yet. */
  private isAccepted = false;

  /** `client` holds a key that is only for speaking with the signer. */
  constructor(
    private readonly connection: RemoteSignerConnection,
    private readonly client: Signer,
    private readonly needs: SignerNeeds,
  ) {
    this.connect = new Connect({
      openSocket: needs.openSocket,
      readFrames: needs.nostr.readFrames,
      signer: client,
      eventCache: new EventCache(),
      aboutRelays: new AboutRelays(needs, this.work),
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
      this.stopWaiting();
    }
  }

  /** Waits for the signer's relays, and for its answer. */
  async sendToRemoteSigner(command: NIP46Command, patience = PATIENCE): Promise<string> {
    if (this.work.signal.aborted) throw new ClosedError('You have logged out.');
    const id = generate64RandomHexChars();
    const { remotePubkey } = this.connection;
    const encode = () => Nip46.encode({ id, remotePubkey, command }, this.client);
    const request = new SignerRequest(encode, patience);
    this.pendingRequests.set(id, request);
    this.sendSoon(request, this.connect.relays([RelayKind.remoteSigner]));
    try {
      return await request.result;
    } finally {
      this.pendingRequests.delete(id);
      this.showPage();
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
    const authors = [this.connection.remotePubkey];
    const filter = { kinds: [REMOTE_SIGNING], authors, '#p': [this.client.publicKey], since };
    const isOpen = () => this.connect.webSockets.get(relay)?.status === ConnectStatus.open;
    const isNewest = () => this.subscriptions.get(relay) === id;
    const askAgain = this.work.later(
      () => isOpen() && isNewest() && this.opened(relay),
      REPETITION_DELAY,
    );
    const id: string = this.connect.addSubscriptions(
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
    this.subscriptions.set(relay, id);
    for (const request of this.pendingRequests.values()) this.sendSoon(request, [relay]);
  }

  private sendSoon(request: SignerRequest, toRelays: string[]): void {
    if (toRelays.length) this.work.start('Asking the signer', this.send(request, toRelays));
  }

  private async send(request: SignerRequest, toRelays: string[]): Promise<void> {
    const event = await request.getEvent();
    request.wait();
    const sent = await this.connect.sendEvent(event, { toRelays });
    if (sent.isRefusal) this.refused(request, failureOf(sent));
    const sendAgain = () => {
      if (request.isSettled) return;
      this.work.start('Asking the signer again', this.connect.sendEvent(event, { toRelays }));
    };
    // A busy relay has dropped it.
    if (sent.isUnanswered) this.work.later(sendAgain, REPETITION_DELAY)();
  }

  private refused(request: SignerRequest, failure: Error): void {
    request.fail(failure);
    if (failure.name === 'WrongClockError') this.status.value = NIP46ConnectionStatus.wrongClock;
  }

  private async receive(event: Event): Promise<void> {
    if (event.pubkey !== this.connection.remotePubkey) return;
    const { id, result, error } = await Nip46.decode(event, this.client);
    const { connected, wrongClock } = NIP46ConnectionStatus;
    if (this.status.value === wrongClock) this.status.value = connected;
    const request = this.pendingRequests.get(id);
    if (!request) return; // it has been answered already, or given up
    if (result === 'auth_url') {
      if (isWebPage(error)) request.page = error;
      request.wait(PATIENCE_WITH_PEOPLE);
      this.showPage();
      this.showWaiting();
    } else if (typeof result === 'string' && !error) {
      this.isAccepted = true;
      request.answer(result);
    } else {
      const cause = new Failure('RefusedBySignerError', 'The signer refuses to do this');
      request.fail(this.isAccepted ? new Unreadable(cause.message, { cause }) : cause);
    }
  }

  private showPage(): void {
    const pages = [...this.pendingRequests.values()].map(({ page }) => page);
    this.needs.signerPage.value = pages.find(Boolean);
    if (this.needs.signerPage.value) this.stopWaiting();
  }

  /** Says that people have to open their signer. With a page, that is where they are to go. */
  private showWaiting(): void {
    const { connected, waitingForSigning } = NIP46ConnectionStatus;
    const hasPage = this.needs.signerPage.value !== undefined;
    if (this.status.value === connected && !hasPage) this.status.value = waitingForSigning;
  }

  private stopWaiting(): void {
    const { connected, waitingForSigning } = NIP46ConnectionStatus;
    if (this.status.value === waitingForSigning) this.status.value = connected;
  }
}

function isWebPage(address = ''): boolean {
  return URL.canParse(address) && new URL(address).protocol === 'https:';
}
