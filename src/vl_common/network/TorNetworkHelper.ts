import type { Connections } from '../../platform/Connections.ts';
import { Failure } from '../../platform/Failure.ts';
import type { TorHost } from '../../platform/TorHost.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { Tor } from '../../tor/Tor.ts';

/** Turns Tor on and off for the whole app. */
export class TorNetworkHelper {
  /** Whether the last start has failed. */
  readonly hasFailed = new ValueNotifier(false);
  private readonly tor: Tor | undefined;
  private starting: Promise<void> | undefined;
  private lastStop = Promise.resolve();

  constructor(
    /** In a browser there is none, and Tor never starts. */
    private readonly host: TorHost | undefined,
    /** Whether the user has chosen Tor, or a circle that is only there. */
    private readonly isWanted: () => boolean = () => false,
  ) {
    this.tor = host && new Tor(host);
  }

  static isOnionUrl(url: string): boolean {
    return URL.canParse(url) && new URL(url).hostname.toLowerCase().includes('.onion');
  }

  get isTorEnabled(): boolean {
    return this.torProxyPort !== -1;
  }

  get torProxyPort(): number {
    return this.tor?.proxyPort.value ?? -1;
  }

  /** Whether Tor runs, once a start that is under way has ended. */
  get initializeWaiting(): Promise<boolean> {
    const { starting = Promise.resolve() } = this;
    return starting.then(
      () => this.isTorEnabled,
      () => false,
    );
  }

  /** Starts Tor unless it runs. Calls during a start wait for the same one. */
  async initialize(): Promise<void> {
    if (!this.tor) throw new Failure('NoTorError', 'Tor cannot run in a browser.');
    this.starting ??= this.start(this.tor).finally(() => {
      this.starting = undefined;
    });
    await this.starting;
  }

  /** Stops Tor, unless it is still wanted. */
  async stop(): Promise<void> {
    const isRunning = await this.initializeWaiting;
    if (!this.tor || !isRunning || this.isWanted()) return;
    this.lastStop = this.tor.stop().catch(console.error);
    await this.lastStop;
  }

  /**
   * Returns connections through Tor, and fails without it. It starts Tor only if the user wants it: otherwise a
   * stranger could send a picture at an onion address, and the phone's network would see that it uses Tor.
   */
  async connections(): Promise<Connections> {
    if (this.isWanted()) await this.initialize();
    const isRunning = await this.initializeWaiting;
    if (!this.host || !isRunning)
      throw new Failure('NoTorError', 'This connection needs Tor, which is not running.');
    return this.host.connectThrough(this.torProxyPort);
  }

  private async start(tor: Tor): Promise<void> {
    await this.lastStop;
    if (this.isTorEnabled) return;
    try {
      await tor.start();
      this.hasFailed.value = false;
    } catch (error) {
      this.hasFailed.value = true;
      throw new Failure('TorStartError', 'Tor has not started.', { cause: error });
    }
  }
}
