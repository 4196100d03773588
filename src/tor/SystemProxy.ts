import type { TorHost } from '../platform/TorHost.ts';

export const ProxyType = { socks5: 'socks5', httpConnect: 'httpConnect' } as const;
export type ProxyType = (typeof ProxyType)[keyof typeof ProxyType];

export interface ProxyInfo {
  host: string;
  port: number;
  type: ProxyType;
}

/** The best first. */
const choices = [
  ['socks5', ProxyType.socks5],
  ['https', ProxyType.httpConnect],
  ['http', ProxyType.httpConnect],
] as const;

/** The proxy that the phone's owner has set for everything. */
export const SystemProxy = {
  async getCurrent(phone: Pick<TorHost, 'getSystemProxy'>): Promise<ProxyInfo | undefined> {
    const settings = Object(await phone.getSystemProxy());
    for (const [name, type] of choices) {
      const { host, port } = Object(settings[name]);
      if (host && port) return { host: String(host), port: Number(port), type };
    }
    return undefined;
  },
};
