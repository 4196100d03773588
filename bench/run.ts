/** Runs every measurement, or the ones that are named: `npm run bench`. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import { tellAbout } from '../dev/serveApp.ts';
import { startPeers } from '../dev/startPeers.ts';
import { Browser } from './Browser.ts';
import { measureCalls } from './measureCalls.ts';
import { measureLanguages } from './measureLanguages.ts';
import { measureMemory } from './measureMemory.ts';
import { middleLines } from './middleLines.ts';
import type { Conditions } from './screens/Screen.ts';
import { slowWay } from './slowWay.ts';
import { startRelays } from './startRelays.ts';
import { weighFirstScreen } from './weighFirstScreen.ts';

const PAGES = ['index.html', 'screens.html', 'calls.html', 'leftovers.html'];
/** A page in whose process nothing of the app has run. */
const EMPTY = '../app-icon.svg';
/** In milliseconds, to a relay that is far away and back. */
const DELAY = 50;

const directory = mkdtempSync(join(tmpdir(), 'bench-'));
const outDir = join(directory, 'app');
const peers = await startPeers({ mostFrames: Number.POSITIVE_INFINITY });
tellAbout(peers);
await build({
  logLevel: 'warn',
  build: {
    outDir,
    emptyOutDir: true,
    rolldownOptions: {
      input: ['index.html', ...PAGES.map((page) => `bench/${page}`)],
      // The app shares a file with what is measured alone, and must not start with it.
      output: { strictExecutionOrder: true },
    },
  },
});
const server = await preview({ build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
const relays = await startRelays(directory);
const far = await slowWay(peers.relayUrl, DELAY);

/** With a profile on disk, as users have: without one the browser keeps all files in memory, and slowly. */
const newProfile = () => mkdtempSync(join(directory, 'profile-'));
const addressOf = (page: string) => `${server.resolvedUrls?.local[0]}bench/${page}`;
const openPage = (page: string, profile = newProfile()) => Browser.open(profile, addressOf(page));

/** Those that take more than one page. */
const others: Record<string, () => Promise<string[]>> = {
  weight: async () => {
    // The app as people get it: what is measured beside it makes its files larger.
    const alone = join(directory, 'alone');
    await build({ logLevel: 'error', build: { outDir: alone } });
    return [weighFirstScreen(alone)];
  },
  calls: () => measureCalls(() => openPage('calls.html'), far.address),
  memory: () =>
    measureMemory({ open: openPage, addressOf, empty: EMPTY }, newProfile(), peers.relayUrl),
  languages: () => measureLanguages(() => openPage(EMPTY), server.resolvedUrls?.local[0] ?? ''),
};

const browser = await openPage('index.html');
const phone = await openPage('screens.html');
try {
  const services = await browser.evaluate<string[]>('Object.keys(measurements)');
  const screens = await phone.evaluate<string[]>('names');
  const known = [...services, ...screens, ...Object.keys(others)];
  const named = process.argv.slice(2);
  const unknown = named.filter((name) => !known.includes(name));
  if (unknown.length) throw new Error(`There is no "${unknown}", only ${known.join(', ')}`);

  const measure = (name: string): Promise<string[]> => {
    if (screens.includes(name)) return onPhone(name);
    const other = others[name];
    if (other) return other();
    return browser.evaluate(
      `measurements.${name}(${JSON.stringify(relays.urls)}, '${far.address}')`,
    );
  };
  for (const name of named.length ? named : known) {
    try {
      console.log((await measure(name)).join('\n'));
    } catch (error) {
      console.error(`"${name}" failed:`, error);
      process.exitCode = 1;
    }
  }
} finally {
  await Promise.all([browser.close(), phone.close()]);
  relays.close();
  far.close();
  await server.close();
  await peers.close();
  rmSync(directory, { recursive: true, force: true, maxRetries: 5 });
}

/** Measures a screen on a new phone, with what somebody has stored after a while. */
async function onPhone(name: string): Promise<string[]> {
  const profile = newProfile();
  const before = await openPage('screens.html', profile);
  const conditions = await before.evaluate<Conditions>(`conditions('${name}')`);
  await before.evaluate(`store('${name}', '${peers.relayUrl}')`).finally(() => before.close());
  // A new browser, or the memory of what has run in the last one would count.
  const phone = await openPage(EMPTY, profile);
  try {
    await phone.becomePhone(conditions.slowdown);
    if (conditions.network) await phone.useNetwork(conditions.network);
    const rounds: string[][] = [];
    while (rounds.length < conditions.starts) {
      await phone.load(addressOf('screens.html'));
      rounds.push(await phone.evaluate<string[]>(`measure('${name}')`));
    }
    const lines = middleLines(rounds);
    if (conditions.hasMemory)
      lines.push(`memory of the page afterwards: ${await phone.memory()} MB`);
    return lines;
  } finally {
    await phone.close();
  }
}
