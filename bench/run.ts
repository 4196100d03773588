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
  build: {
    outDir,
    emptyOutDir: true,
    rolldownOptions: {
      input: ['bench/index.html', 'bench/screens.html'],
      // The app shares a file with what is measured alone, and must not start with it.
      output: { strictExecutionOrder: true },
    },
  },
});
const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
const relays = await startRelays(directory);

/** With a profile on disk, as users have: without one the browser keeps all files in memory, and slowly. */
const openPage = (name: string) =>
  Browser.open(
    mkdtempSync(join(directory, 'profile-')),
    `${server.resolvedUrls?.local[0]}bench/${name}`,
  );

const browser = await openPage('index.html');
const phone = await openPage('screens.html');
try {
  const services = await browser.evaluate<string[]>('Object.keys(measurements)');
  const screens = await phone.evaluate<string[]>('names');
  const known = [...services, ...screens];
  const named = process.argv.slice(2);
  for (const name of named.length ? named : known) {
    if (!known.includes(name)) throw new Error(`There is no "${name}", only ${known.join(', ')}`);
    const lines = screens.includes(name)
      ? await onPhone(name)
      : await browser.evaluate<string[]>(`measurements.${name}(${JSON.stringify(relays.urls)})`);
    console.log(lines.join('\n'));
  }
} finally {
  await Promise.all([browser.close(), phone.close()]);
  relays.close();
  await server.close();
  await peers.close();
  rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
}

/** A new one each time, with what somebody has after a while. */
async function onPhone(name: string): Promise<string[]> {
  const phone = await openPage('screens.html');
  try {
    await phone.evaluate(`store('${name}', '${peers.relayUrl}')`);
    await phone.becomePhone(await phone.evaluate<number>(`slowdown('${name}')`));
    await phone.restart();
    return await phone.evaluate<string[]>(`measure('${name}')`);
  } finally {
    await phone.close();
  }
}
