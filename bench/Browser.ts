import { type ChildProcess, spawn } from 'node:child_process';
import { on, once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import WebSocket from 'ws';
import { chromiumOptions } from '../tests/support/chromiumOptions.ts';
import { processesBelow } from '../tests/support/processesBelow.ts';

/** In milliseconds. By then workers have ended that nobody needs, also where the processor is slow. */
const REST = 60_000;
/** In milliseconds. What takes longer will never end. */
const PATIENCE = 900_000;

const OPTIONS = ['--headless=new', '--no-sandbox', '--remote-debugging-port=0'];

export interface Network {
  /** A second, in each direction. */
  megabits: number;
  /** In milliseconds, there and back. */
  delay: number;
}

/**
 * A browser that shows one page and is only told what to run. Tools for tests listen to more, and then each frame of a
 * socket costs the page more than the app itself.
 */
export class Browser {
  private calls = 0;

  static async open(profile: string, url: string): Promise<Browser> {
    const { executablePath = 'chromium', args } = chromiumOptions;
    const process = spawn(
      executablePath,
      [...OPTIONS, `--user-data-dir=${profile}`, ...args, url],
      {
        stdio: 'ignore',
      },
    );
    const socket = new WebSocket(await addressOf(profile, url));
    await once(socket, 'open');
    const browser = new Browser(process, socket);
    await browser.until(`location.href !== 'about:blank' && document.readyState === 'complete'`);
    return browser;
  }

  /** Slows the processor down so many times, as on a cheap phone. */
  async becomePhone(slowdown: number): Promise<void> {
    const size = { width: 390, height: 844, deviceScaleFactor: 2, mobile: true };
    await this.call('Emulation.setDeviceMetricsOverride', size);
    await this.call('Emulation.setCPUThrottlingRate', { rate: slowdown });
  }

  /** Slows down all that the page fetches. Sockets are as fast as before. */
  async useNetwork({ megabits, delay }: Network): Promise<void> {
    const bytes = (megabits * 1_000_000) / 8;
    const throughput = { downloadThroughput: bytes, uploadThroughput: bytes };
    await this.call('Network.enable');
    const conditions = { offline: false, latency: delay, ...throughput };
    await this.call('Network.emulateNetworkConditions', conditions);
  }

  /** Sets the language that the browser's user reads. */
  async speak(acceptLanguage: string): Promise<void> {
    const userAgent = await this.evaluate('navigator.userAgent');
    await this.call('Emulation.setUserAgentOverride', { userAgent, acceptLanguage });
  }

  /** Loads this page or another one, and waits for what it is to show. */
  async load(url: string, isThere = "document.readyState === 'complete'"): Promise<void> {
    const before = await this.evaluate('performance.timeOrigin');
    await this.call('Page.navigate', { url });
    await this.until(`performance.timeOrigin > ${before} && Boolean(${isThere})`);
  }

  private constructor(
    private readonly process: ChildProcess,
    private readonly socket: WebSocket,
  ) {}

  /** Returns the value of the expression, or of its promise. */
  async evaluate<Value>(expression: string): Promise<Value> {
    const params = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.call('Runtime.evaluate', params);
    if (exceptionDetails) throw new Error(result.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Returns the megabytes that the page's process has for itself, once it rests. Only works on Linux. */
  async memory(): Promise<number> {
    await sleep(REST);
    await this.call('HeapProfiler.collectGarbage');
    const pages = processesBelow(this.process.pid ?? 0).filter(({ command }) =>
      command.includes('--type=renderer'),
    );
    return Math.round(Math.max(...pages.map(({ memory }) => memory)));
  }

  /** Has the browser give back all that it only keeps for later, as when a phone has no more memory. */
  async runShortOfMemory(): Promise<void> {
    await this.call('Memory.simulatePressureNotification', { level: 'critical' });
  }

  async close(): Promise<void> {
    if (this.process.kill()) await once(this.process, 'exit');
  }

  private async until(condition: string): Promise<void> {
    while (!(await this.evaluate(condition))) await sleep(10);
  }

  private async call(method: string, params = {}) {
    const id = ++this.calls;
    const signal = AbortSignal.timeout(PATIENCE);
    const answers = on(this.socket, 'message', { close: ['close'], signal });
    this.socket.send(JSON.stringify({ id, method, params }));
    for await (const [data] of answers) {
      const answer = JSON.parse(String(data));
      if (answer.id !== id) continue;
      if (answer.error) throw new Error(answer.error.message);
      return answer.result;
    }
    throw new Error('The browser has gone');
  }
}

/** Reads the address of a page: the browser writes into its profile where to ask. The app may have renamed its own. */
async function addressOf(profile: string, url: string): Promise<string> {
  for (;;) {
    await sleep(50);
    try {
      const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8')).split('\n');
      const pages = await (await fetch(`http://127.0.0.1:${port}/json`)).json();
      const { origin } = new URL(url);
      const page = pages.find(
        ({ type, url }: Record<string, string>) => type === 'page' && url?.startsWith(origin),
      );
      if (page) return page.webSocketDebuggerUrl;
    } catch {}
  }
}
