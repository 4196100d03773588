/** `npm run bench`: every measurement, or the ones that are named. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import { tellAbout } from '../dev/serveApp.ts';
import { startPeers } from '../dev/startPeers.ts';
import { Browser } from './Browser.ts';
import { startRelays } from './startRelays.ts';

const directory = mkdtempSync(join(tmpdir(), 'bench-'));
const outDir = join(directory, 'app');
const peers = await startPeers();
tellAbout(peers);
await build({
  logLevel: 'warn',
  build: { outDir, emptyOutDir: true, rollupOptions: { input: 'bench/index.html' } },
});
const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
const relays = await startRelays(directory);
// A profile on disk, as users have: without one the browser keeps all files in memory, and slowly.
const address = `${server.resolvedUrls?.local[0]}bench/index.html`;
const browser = await Browser.open(join(directory, 'profile'), address);

try {
  const known = await browser.evaluate<string[]>('Object.keys(measurements)');
  const named = process.argv.slice(2);
  for (const name of named.length ? named : known) {
    if (!known.includes(name)) throw new Error(`There is no "${name}", only ${known.join(', ')}`);
    const measurement = `measurements.${name}(${JSON.stringify(relays.urls)})`;
    console.log((await browser.evaluate<string[]>(measurement)).join('\n'));
  }
} finally {
  await browser.close();
  relays.close();
  await server.close();
  await peers.close();
  rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
}
