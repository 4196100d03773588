import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { preview } from 'vite';
import { onTestFinished } from 'vitest';
import type { Operator } from '../../src/chatcore/common/config/Operator.ts';

/** Serves the built app from a plain file server until the test ends. Without an operator it is the app as it comes. */
export async function putOnline(operator?: Operator): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'online-'));
  const { VITE_OPERATOR: _, ...env } = process.env;
  if (operator) env.VITE_OPERATOR = JSON.stringify(operator);
  // Several tests build at once, each into a folder of its own.
  const options = ['--outDir', outDir, '--logLevel', 'error', '--bypass-lock'];
  execFileSync('npx', ['vite', 'build', ...options], {
    env: { ...env, NODE_ENV: 'production' },
    stdio: 'inherit',
  });
  const server = await preview({
    configFile: false,
    appType: 'mpa',
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  });
  onTestFinished(async () => {
    await server.close();
    rmSync(outDir, { recursive: true });
  });
  return server.resolvedUrls?.local[0] ?? '';
}
