import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join as joinPath } from 'node:path';
import type { Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { startPeers } from '../../dev/startPeers.ts';
import { expectConversation, follow, join, openChat, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { createAccount, joinRelay } from './signUp.ts';

test('nothing is lost when the relay dies while sending, or the browser while receiving', async ({
  person,
}) => {
  const directory = mkdtempSync(joinPath(tmpdir(), 'relay-'));
  let peers = await startPeers({ directory });
  onTestFinished(async () => {
    await peers.close();
    rmSync(directory, { recursive: true });
  });
  const { relayUrl } = peers;
  const [ada, ben] = await Promise.all([person(), person()]);
  const enter = async (page: Page, name: string) => {
    await createAccount(page, name);
    await joinRelay(page, relayUrl);
    await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
  };
  await Promise.all([enter(ada, 'Ada'), enter(ben, 'Ben')]);
  await follow(ben, await readInvitation(ada));
  await join(ada, 'Ben');

  const texts = ['1: The relay', '2: dies', '3: and comes', '4: back'];
  await write(ada, '1: The relay');
  await write(ada, '2: dies');
  await peers.close();
  await write(ada, '3: and comes');
  peers = await startPeers({ directory, port: Number(new URL(relayUrl).port) });
  await write(ada, '4: back');
  await expectConversation(ben, ...texts);

  for (let i = 5; i < 20; i++) {
    texts.push(`${i}: Quick`);
    await write(ada, `${i}: Quick`);
    if (i === 10) void ben.close();
  }
  const back = await ben.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ada');
  await expectConversation(back, ...texts);
  await expectConversation(ada, ...texts);
}, 120_000);
