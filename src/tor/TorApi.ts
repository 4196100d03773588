import type { TorHost } from '../platform/TorHost.ts';
import { type ProxyInfo, ProxyType } from './SystemProxy.ts';

const SET_PROXY = 3;
const START = 4;
const STOP = 5;
const ABSENT = [0];

/**
 * The calls of the Tor engine. Numbers are little-endian. A text follows its length. A value that may be absent follows
 * a 1, or is a single 0.
 */
export class TorApi {
  constructor(private readonly host: Pick<TorHost, 'callEngine'>) {}

  /** Returns the port at which the engine listens. */
  async start(port: number, stateFolder: string, cacheFolder: string): Promise<number> {
    const answer = await this.call(START, [
      ...integer(port, 2),
      ...text(stateFolder),
      ...text(cacheFolder),
      1,
    ]);
    return new DataView(answer.buffer, answer.byteOffset).getUint16(0, true);
  }

  async stop(): Promise<void> {
    await this.call(STOP, []);
  }

  /** The engine leaves the phone through this proxy, or directly. */
  async setProxy(proxy: ProxyInfo | undefined): Promise<void> {
    await this.call(SET_PROXY, proxy ? [1, ...proxyValues(proxy)] : ABSENT);
  }

  private call(call: number, values: number[]): Promise<Uint8Array> {
    return this.host.callEngine(call, Uint8Array.from(values));
  }
}

function proxyValues({ host, port, type }: ProxyInfo): number[] {
  const index = type === ProxyType.socks5 ? 0 : 1;
  const [userName, password] = [ABSENT, ABSENT];
  return [...text(host), ...integer(port, 2), ...integer(index, 4), ...userName, ...password];
}

function text(value: string): number[] {
  const bytes = new TextEncoder().encode(value);
  return [...integer(bytes.length, 4), ...bytes];
}

function integer(value: number, size: number): number[] {
  return Array.from({ length: size }, (_, i) => (value >>> (8 * i)) & 0xff);
}
