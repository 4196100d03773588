import type { TorHost } from '../platform/TorHost.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { SystemProxyMonitor } from './SystemProxyMonitor.ts';
import { TorApi } from './TorApi.ts';

/** What the engine says when its own files are damaged. */
const DAMAGED = 'Error setting up the guard manager';

/** The Tor engine of the phone, which offers a SOCKS proxy to the app. */
export class Tor {
  /** -1 while Tor does not run. */
  readonly proxyPort = new ValueNotifier(-1);
  private readonly api: TorApi;
  private readonly monitor: SystemProxyMonitor;

  constructor(private readonly host: TorHost) {
    this.api = new TorApi(host);
    this.monitor = new SystemProxyMonitor(host, (proxy) => this.api.setProxy(proxy));
  }

  async start(): Promise<void> {
    // This comes first: not even the engine's first connection may go around the phone's proxy.
    await this.monitor.start();
    try {
      await this.startEngine();
    } catch (error) {
      if (!String(error).includes(DAMAGED)) throw error;
      console.info('🔄 Tor: Retrying after cleaning state directories', error);
      await this.host.removeFolder('tor_state');
      await this.host.removeFolder('tor_cache');
      await this.startEngine();
    }
  }

  async stop(): Promise<void> {
    await this.api.stop();
    this.proxyPort.value = -1;
  }

  private async startEngine(): Promise<void> {
    const state = await this.host.openFolder('tor_state');
    const cache = await this.host.openFolder('tor_cache');
    this.proxyPort.value = await this.api.start(await this.unusedPort(), state, cache);
    const stats = this.monitor.getStats();
    console.info(`✓ Tor: SOCKS proxy listening on port ${this.proxyPort.value}`, stats);
  }

  private async unusedPort(): Promise<number> {
    for (;;) {
      const [port = 0] = crypto.getRandomValues(new Uint16Array(1));
      if (port && (await this.host.isPortFree(port))) return port;
    }
  }
}
