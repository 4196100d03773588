import type { Connections } from '../../platform/Connections.ts';
import { Failure } from '../../platform/Failure.ts';
import type { TorHost } from '../../platform/TorHost.ts';
import { Tor } from '../../tor/Tor.ts';

/** Turns Tor on and off for the whole app. */
export class TorNetworkHelper {
  private readonly tor: Tor | undefined;
  private starting: Promise<void> | undefined;

  /** In a browser there is no host, and Tor never starts. */
  constructor(private readonly host: TorHost | undefined) {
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
    if (this.isTorEnabled) return;
    this.starting ??= this.tor.start().finally(() => {
      this.starting = undefined;
    });
    await this.starting;
  }

  async stop(): Promise<void> {
    if (await this.initializeWaiting) await this.tor?.stop();
  }

  /** Fails when Tor does not run: what needs it never takes another way. */
  async connections(): Promise<Connections> {
    const isRunning = await this.initializeWaiting;
    if (!this.host || !isRunning)
      throw new Failure('NoTorError', 'This connection needs Tor, which is not running.');
    return this.host.connectThrough(this.torProxyPort);
  }
}
