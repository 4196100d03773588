import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import WebSocket from 'ws';
import { chromiumOptions } from '../tests/support/chromiumOptions.ts';

const OPTIONS = ['--headless=new', '--no-sandbox', '--remote-debugging-port=0'];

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
    const isLoaded = `location.href === '${url}' && document.readyState === 'complete'`;
    while (!(await browser.evaluate(isLoaded))) await sleep(50);
    return browser;
  }

  private constructor(
    private readonly process: ChildProcess,
    private readonly socket: WebSocket,
  ) {}

  /** What the expression, or its promise, gives. */
  async evaluate<Value>(expression: string): Promise<Value> {
    const id = ++this.calls;
    const params = { expression, awaitPromise: true, returnByValue: true };
    this.socket.send(JSON.stringify({ id, method: 'Runtime.evaluate', params }));
    for (;;) {
      const [data] = await once(this.socket, 'message');
      const answer = JSON.parse(String(data));
      if (answer.id !== id) continue;
      if (answer.error) throw new Error(answer.error.message);
      const { result, exceptionDetails } = answer.result;
      if (exceptionDetails) throw new Error(result.description);
      return result.value;
    }
  }

  async close(): Promise<void> {
    this.process.kill();
    await once(this.process, 'exit');
  }
}

/** The browser writes down where it listens, and there it tells about its pages. */
async function addressOf(profile: string, url: string): Promise<string> {
  for (;;) {
    await sleep(50);
    try {
      const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8')).split('\n');
      const pages = await (await fetch(`http://127.0.0.1:${port}/json`)).json();
      const page = pages.find((page: { url: string }) => page.url === url);
      if (page) return page.webSocketDebuggerUrl;
    } catch {}
  }
}
