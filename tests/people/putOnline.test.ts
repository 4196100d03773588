import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { preview } from 'vite';
import { inject, onTestFinished } from 'vitest';
import { readInvitation } from './chatting.ts';
import { expect, test } from './people.ts';
import { createAccount, joinRelay } from './signUp.ts';

test('whoever only builds the app and serves its files can invite friends', async ({ person }) => {
  const url = await putOnline();
  const page = await person();
  await page.goto(url);
  await expect(page.getByRole('button', { name: 'Create an account' })).toBeVisible();
  await expect(page.getByText('Terms of service')).toBeHidden();
  await createAccount(page, 'Ada');
  await expect(page.getByText('Start without an invitation')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Restore' })).toBeHidden();
  await joinRelay(page, inject('relayUrl'));
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
  const invitation = await readInvitation(page);
  expect(invitation).toContain(`${url}sovna/invite?`);

  const friend = await person();
  // The path is a folder's, and plain web servers send people on to the name with a slash.
  await friend.goto(invitation.replace('?', '/?'));
  await createAccount(friend, 'Ben');
  await friend.getByRole('button', { name: 'Join circle' }).click();
  await expect(friend.getByText('Ada', { exact: true })).toBeVisible();
});

/** By a server that knows nothing but files. */
async function putOnline(): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'online-'));
  const { VITE_OPERATOR: _, ...env } = process.env;
  const command = ['vite', 'build', '--outDir', outDir, '--logLevel', 'error'];
  execFileSync('npx', command, { env: { ...env, NODE_ENV: 'production' }, stdio: 'inherit' });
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
