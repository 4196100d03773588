/*
 * Checks that a page which has stored only some of the app's scripts still starts after the server
 * has changed to scripts with other names. The test serves a copy of the built app, lets the page
 * store it, takes one part out of the caches and renames the scripts on disk before it reloads. It
 * runs once for each way in which a server may answer for a script that is gone: with an error or
 * with the first page.
 */
import {
  cpSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { preview } from 'vite';
import { inject, onTestFinished } from 'vitest';
import { expect, test } from './people.ts';
import { untilStored } from './untilStored.ts';

test.for([
  ['says that it no longer has the others', 'mpa'],
  ['sends its first page in the place of the others', 'spa'],
] as const)(
  'whoever has only a part of the first version goes on with the next one: a server %s',
  async ([, appType], { person }) => {
    const page = await person();
    // The files are changed in place later, so the test works on a copy and leaves the shared
    // build as it is.
    const folder = mkdtempSync(join(tmpdir(), 'versions-'));
    cpSync(inject('appFolder'), folder, { recursive: true });
    const server = await preview({
      configFile: false,
      appType,
      build: { outDir: folder },
      preview: { host: '127.0.0.1', port: 0 },
    });
    onTestFinished(async () => {
      await server.close();
      rmSync(folder, { recursive: true });
    });
    await page.goto(server.resolvedUrls?.local[0] ?? '');
    await untilStored(page);
    // This has to wait until everything is stored, or the part could still arrive after it was
    // deleted.
    await forget(page, 'firstPages');
    publishAnew(folder);

    await page.reload();
    // The page may start anew just when people tap.
    await expect(async () => {
      // The short limits leave time for further tries within the 15 seconds of the whole block.
      await page.getByRole('button', { name: 'Create an account' }).click({ timeout: 2000 });
      await expect(page.getByLabel('First name')).toBeVisible({ timeout: 2000 });
    }).toPass({ timeout: 15_000 });
  },
);

/** As if the phone had been switched off before this part of the app came. */
async function forget(page: Page, part: string): Promise<void> {
  await page.evaluate(async (part) => {
    for (const name of await caches.keys()) {
      const cache = await caches.open(name);
      for (const file of await cache.keys())
        if (file.url.includes(`/assets/${part}-`)) await cache.delete(file);
    }
  }, part);
}

/** Gives all scripts other names, as a new version of the app does. */
function publishAnew(folder: string): void {
  const assets = join(folder, 'assets');
  const scripts = readdirSync(assets).filter((name) => name.endsWith('.js'));
  for (const name of scripts) renameSync(join(assets, name), join(assets, `next-${name}`));
  // The names were listed before the renaming, so the pattern finds the old ones wherever a file
  // mentions them. `$&` stands for the name found: `main-1.js` becomes `next-main-1.js`, just as
  // on disk.
  const isNamed = new RegExp(scripts.join('|'), 'g');
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.(js|html)$/.test(path)) continue;
    const text = readFileSync(join(folder, path), 'utf8').replace(isNamed, 'next-$&');
    writeFileSync(join(folder, path), text.replace("VERSION = '", "VERSION = 'next "));
  }
}
