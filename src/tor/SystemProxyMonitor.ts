import type { TorHost } from '../platform/TorHost.ts';
import { type ProxyInfo, SystemProxy } from './SystemProxy.ts';

const INTERVAL = 5000;

/** Looks again and again whether the phone's proxy has changed: the phone does not tell. */
export class SystemProxyMonitor {
  private timer: ReturnType<typeof setInterval> | undefined;
  private polls = 0;
  private last: ProxyInfo | undefined;
  private lastUpdate: Date | undefined;

  constructor(
    private readonly phone: Pick<TorHost, 'getSystemProxy'>,
    private readonly onProxyChanged: (proxy: ProxyInfo | undefined) => Promise<void>,
  ) {}

  /** Resolves after the first look. */
  async start(): Promise<void> {
    if (this.timer) return;
    this.timer = setInterval(() => this.checkForChanges(), INTERVAL);
    await this.checkForChanges();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** For the log. */
  getStats(): object {
    const { last } = this;
    return {
      running: this.timer !== undefined,
      polls: this.polls,
      current_proxy: last ? `${last.host}:${last.port} (${last.type})` : 'none',
      last_update: this.lastUpdate?.toISOString() ?? 'never',
    };
  }

  /** When reading or passing on the proxy fails, the next look tries again. */
  private async checkForChanges(): Promise<void> {
    try {
      this.polls++;
      const proxy = await SystemProxy.getCurrent(this.phone);
      if (JSON.stringify(proxy) === JSON.stringify(this.last)) return;
      await this.onProxyChanged(proxy);
      this.last = proxy;
      this.lastUpdate = new Date();
    } catch (error) {
      console.error('[ProxyMonitor] ✗ Check failed:', error);
    }
  }
}
