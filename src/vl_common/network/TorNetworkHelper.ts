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

  /** Starts Tor unless it runs. Whoever comes while it starts waits for the same start. */
  async initialize(): Promise<void> {
    if (!this.tor) throw new Failure('NoTorError', 'Tor cannot run in a browser.');
    this.starting ??= this.start(this.tor).finally(() => {
      this.starting = undefined;
    });
    await this.starting;
  }

  /** Unless it is wanted. */
  async stop(): Promise<void> {
    const isRunning = await this.initializeWaiting;
    if (!this.tor || !isRunning || this.isWanted()) return;
    this.lastStop = this.tor.stop().catch(console.error);
    await this.lastStop;
  }

  /**
   * What needs Tor starts it, and never takes another way. Where the user has not wanted Tor it only fails: with a
   * picture at an onion address, any stranger could make the phone show its network that it uses Tor.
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
