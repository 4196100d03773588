/** `npm run bench`: every measurement, or the ones that are named. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { build, preview } from 'vite';
import { tellAbout } from '../dev/serveApp.ts';
import { startPeers } from '../dev/startPeers.ts';
import { chromiumOptions } from '../tests/support/chromiumOptions.ts';
import type { Measurements } from './page.ts';

declare const measurements: Measurements;

const directory = mkdtempSync(join(tmpdir(), 'bench-'));
const outDir = join(directory, 'app');
const peers = await startPeers();
tellAbout(peers);
await build({
  logLevel: 'warn',
  build: { outDir, emptyOutDir: true, rollupOptions: { input: 'bench/index.html' } },
});
const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
// A profile on disk, as users have: without one the browser keeps all files in memory, and slowly.
const browser = await chromium.launchPersistentContext(join(directory, 'profile'), chromiumOptions);

try {
  const page = await browser.newPage();
  await page.goto(`${server.resolvedUrls?.local[0]}bench/index.html`);
  const known = await page.evaluate(() => Object.keys(measurements));
  const named = process.argv.slice(2);
  for (const name of named.length ? named : known) {
    if (!known.includes(name)) throw new Error(`There is no "${name}", only ${known.join(', ')}`);
    const lines = await page.evaluate((key) => measurements[key as keyof Measurements](), name);
    console.log(lines.join('\n'));
  }
} finally {
  await browser.close();
  await server.close();
  await peers.close();
  rmSync(directory, { recursive: true });
}
