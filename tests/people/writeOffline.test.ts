import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join as joinPath } from 'node:path';
import type { BrowserContext, Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { startPeers } from '../../dev/startPeers.ts';
import { expectConversation, follow, join, openChat, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { shiftClock } from './shiftClock.ts';
import { createAccount, joinRelay } from './signUp.ts';

test('what somebody writes without a network arrives two days later, after the app was killed', async ({
  person,
}) => {
  const directory = mkdtempSync(joinPath(tmpdir(), 'relay-'));
  let peers = await startPeers({ directory });
  onTestFinished(async () => {
    await peers.close();
    rmSync(directory, { recursive: true });
  });
  const { relayUrl } = peers;
  const anHourAhead = (phone: BrowserContext) => shiftClock(phone, 1);
  const [ada, ben] = await Promise.all([person(anHourAhead), person(anHourAhead)]);
  const enter = async (page: Page, name: string) => {
    await createAccount(page, name);
    await joinRelay(page, relayUrl);
    await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
  };
  await Promise.all([enter(ada, 'Ada'), enter(ben, 'Ben')]);
  await follow(ben, await readInvitation(ada));
  await write(ben, '1: Hello');
  await join(ada, 'Ben');
  await expectConversation(ada, '1: Hello');

  await ben.close();
  await peers.close();
  for (const text of ['2: I am', '3: on a', '4: mountain']) await write(ada, text);
  const texts = ['1: Hello', '2: I am', '3: on a', '4: mountain'];
  await expectConversation(ada, ...texts);
  await expect(ada.getByRole('main').last().getByRole('progressbar')).toHaveCount(3);
  await ada.getByRole('button', { name: 'Back' }).last().click();
  const waiting = (page: Page) =>
    page.getByRole('listitem').getByRole('img', { name: 'Waiting to be sent' });
  await expect(waiting(ada)).toBeVisible();
  await ada.close();

  peers = await startPeers({ directory, port: Number(new URL(relayUrl).port) });
  const comeBack = async (closed: Page, days: number) => {
    const phone = closed.context();
    await shiftClock(phone, 24 * days);
    const page = await phone.newPage();
    await page.goto('/');
    return page;
  };
  const adaAgain = await comeBack(ada, 2);
  await expect(adaAgain.getByRole('listitem').filter({ hasText: '4: mountain' })).toBeVisible();
  await expect(waiting(adaAgain)).toHaveCount(0);
  await openChat(adaAgain, 'Ben');
  await expectConversation(adaAgain, ...texts);
  const benAgain = await comeBack(ben, 4);
  await openChat(benAgain, 'Ada');
  await expectConversation(benAgain, ...texts);
});
