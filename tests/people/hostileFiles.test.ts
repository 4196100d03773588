import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { chromium, type Page } from 'playwright';
import { inject, onTestFinished, test } from 'vitest';
import { chromiumOptions } from '../support/chromiumOptions.ts';
import { plainPng } from '../support/plainPng.ts';
import { processesBelow } from '../support/processesBelow.ts';
import { befriend } from './befriend.ts';
import { expect, PHONE } from './people.ts';

const MEGABYTE = 2 ** 20;
/** In megabytes, as soon as the app is done with a hostile file. */
const MOST_MEMORY = 200;
/** In megabytes. While one large picture is made smaller all of it is in memory, and the browser still has the one before. */
const MOST_FOR_A_MOMENT = 3 * MOST_MEMORY;
/** In milliseconds. It is less than one second where nothing else runs, and tests share their machine. */
const LONGEST_STANDSTILL = 3000;
const KEY = 'a1'.repeat(32);

/** A million pieces of sound without any sound in them, in 24 kB. */
const packedVoice = gzipSync(Buffer.alloc(10 * MEGABYTE, Buffer.from('fff1504000fffc', 'hex')));

const answers: Record<string, (response: ServerResponse, range?: string) => void> = {
  '/voice': (response) => response.writeHead(200, { 'content-encoding': 'gzip' }).end(packedVoice),
  '/film': (response, range) => {
    if (range === 'bytes=0-') response.writeHead(206, { 'content-length': 30 * MEGABYTE });
    else response.writeHead(206);
    sendWithoutEnd(response);
  },
  '/endless': sendWithoutEnd,
};

function sendWithoutEnd(response: ServerResponse): void {
  const part = Buffer.alloc(MEGABYTE / 4);
  const send = () => {
    while (response.writable && response.write(part));
  };
  response.on('drain', send);
  send();
}

/** A file server that lies. `underWay` are the requests that nobody has ended. */
async function startLiar() {
  const asked: string[] = [];
  const underWay = new Set<ServerResponse>();
  const server = createServer(({ url = '', method, headers }, response) => {
    response.setHeader('access-control-allow-origin', '*');
    response.setHeader('access-control-allow-headers', '*');
    if (method === 'OPTIONS') return response.end();
    asked.push(url);
    underWay.add(response);
    response.on('close', () => underWay.delete(response));
    answers[url]?.(response, headers.range);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const hasEnded = (url: string) => asked.includes(url) && !underWay.size;
  return { url: `http://127.0.0.1:${port}`, hasEnded };
}

/** Opens the app in a browser of its own, so that all memory below this process is Ada's. */
async function openAlone(): Promise<Page> {
  const profile = mkdtempSync(join(tmpdir(), 'ada-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...chromiumOptions,
    ...PHONE,
    baseURL: inject('appUrl'),
  });
  onTestFinished(async () => {
    await context.close();
    rmSync(profile, { recursive: true });
  });
  const page = await context.newPage();
  await page.goto('/');
  return page;
}

/** Returns the megabytes that Ada's browser has for itself. */
function memory(): number {
  return processesBelow(process.pid).reduce((sum, { memory }) => sum + memory, 0);
}

/** Watches the app until the returned function is called, which tells the worst of it. */
function watch(page: Page) {
  const before = memory();
  let most = before;
  const timer = setInterval(() => {
    most = Math.max(most, memory());
  }, 200);
  const watching = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        let last = performance.now();
        let longest = 0;
        const look = setInterval(() => {
          const now = performance.now();
          longest = Math.max(longest, now - last);
          last = now;
        }, 20);
        addEventListener('watched', () => {
          clearInterval(look);
          resolve(longest);
        });
      }),
  );
  return async () => {
    clearInterval(timer);
    await page.evaluate(() => dispatchEvent(new Event('watched')));
    return { standstill: await watching, before, most };
  };
}

test('no file that a friend names holds up the app, or fills the memory', async () => {
  const ada = await openAlone();
  const liar = await startLiar();
  const ben = await befriend(ada);
  const chat = ada.getByRole('main').last();
  const hasEnded = (path: string) => expect.poll(() => liar.hasEnded(path)).toBe(true);
  const attacks = {
    'a photo that the app’s own server lacks': async () => {
      await ada.waitForFunction(() => navigator.serviceWorker.controller);
      await ben.sendPhoto('', { url: `${inject('appUrl')}assets/photo.png` });
      await expect(chat.getByText('Couldn’t load the photo')).toBeVisible(); // and the same page is still there
    },
    'a film without end': async () => {
      await ben.sendFilm('', { url: `${liar.url}/film` });
      await hasEnded('/film');
    },
    'a photo without end': async () => {
      await ben.sendPhoto('', { url: `${liar.url}/endless` });
      await hasEnded('/endless');
    },
    'six small files with large pictures': async () => {
      for (let i = 0; i < 6; i++)
        await ben.sendPhoto(plainPng(7000, 7000 + i), { width: 3, height: 1 });
      const photos = chat.getByRole('img', { name: '[Photo]', exact: true });
      await expect(photos).toHaveCount(6, { timeout: 60_000 });
    },
    'a voice of a million pieces': async () => {
      const content = { url: `${liar.url}/voice`, encrypted: KEY };
      await ben.send('template', JSON.stringify({ type: 'voice', content }));
      await hasEnded('/voice');
      await chat.getByRole('button', { name: 'Play', exact: true }).tap();
      await expect(ada.getByText('Couldn’t load the voice message')).toBeVisible();
    },
  };
  for (const [what, attack] of Object.entries(attacks)) {
    const tell = watch(ada);
    await attack();
    const { standstill, before, most } = await tell();
    expect(standstill, what).toBeLessThan(LONGEST_STANDSTILL);
    expect(most - before, what).toBeLessThan(MOST_FOR_A_MOMENT);
    await expect.poll(() => memory() - before, what).toBeLessThan(MOST_MEMORY);
  }
});
