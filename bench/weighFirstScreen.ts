/*
 * Adds up the gzipped sizes of the scripts that `index.html` names itself, by `src` or `href`;
 * scripts loaded later by other scripts do not count.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

/** What somebody new has to load before they see something. */
export function weighFirstScreen(outDir: string): string {
  const html = readFileSync(join(outDir, 'index.html'), 'utf8');
  const scripts = [...html.matchAll(/(?:src|href)="(\/[^"]+\.js)"/g)];
  const sizes = scripts.map(([, path = '']) => gzipSync(readFileSync(join(outDir, path))).length);
  // Without a start value this throws when no script was found, rather than reporting 0 kB.
  const size = sizes.reduce((sum, one) => sum + one);
  return `JavaScript of the first screen, compressed: ${(size / 1000).toFixed(1)} kB`;
}
