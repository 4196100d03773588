/*
 * Starts the development server as a process of its own, takes the two addresses from what it
 * prints and opens them as two people. Free ports and a temporary data folder keep it apart from a
 * server that is already running. When the test is over the process is stopped, and its data are
 * deleted only after it has ended.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join as joinPath } from 'node:path';
import { onTestFinished } from 'vitest';
import { readInvitation } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('npm start prints the links of two people, and an invitation asks which of them opens it', async ({
  person,
}) => {
  const [me, friend] = await npmStart();
  const ada = await person();
  await ada.goto(me);
  await signUp(ada, 'Ada');
  const link = await readInvitation(ada);
  // This page shares its context with Ada's, as when both links are opened in one browser.
  const ben = await ada.context().newPage();
  await ben.goto(link);
  await ben.getByRole('link', { name: 'Open as Friend' }).click();
  await expect(ben.getByRole('button', { name: 'Create an account' })).toBeVisible();
  expect(ben.url()).toBe(`${friend}/`);
});

/** Runs `npm start` on ports and with data of its own. */
async function npmStart(): Promise<[string, string]> {
  const [PORT, PEERS_PORT] = await Promise.all([freePort(), freePort()]);
  const DATA = mkdtempSync(joinPath(tmpdir(), 'started-'));
  const server = spawn(process.execPath, ['--import', 'tsx', 'dev/start.ts'], {
    env: { ...process.env, NODE_ENV: 'development', PORT, PEERS_PORT, DATA },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Listening starts right away, so an early end is noticed, too. The promise serves both the
  // cleaning up and the error below.
  const ended = once(server, 'exit');
  onTestFinished(async () => {
    server.kill('SIGINT');
    await ended;
    rmSync(DATA, { recursive: true });
  });
  return new Promise((resolve, reject) => {
    // Output may arrive in pieces, so it is collected until both addresses can be found in it.
    let printed = '';
    server.stdout.on('data', (text) => {
      printed += text;
      const [, me, friend] = /Me +(\S+)\s+Friend +(\S+)/.exec(printed) ?? [];
      if (me && friend) resolve([me, friend]);
    });
    ended.then(() => reject(new Error(`It has ended: ${printed}`)));
  });
}

/**
 * Port 0 lets the system choose. The port is returned only after the helper has closed, so that
 * the server can listen there.
 */
async function freePort(): Promise<string> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return String(port);
}
