import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { put } from '../common/database/recordType.ts';
import { UserDBISAR } from './UserDBISAR.ts';

const KEY = 'ab'.repeat(32);

test('what is known about somebody outlives the stay', async ({ ann, peers }) => {
  const stranger = await ann.core.account.getUserInfo(KEY);
  expect(stranger?.name).toMatch(/^npub1.:.{6}$/);
  await ann.core.account.saveUserToDB(KEY, { nickName: 'Bobby', followingList: ['a', 'b'] });

  await ann.enterCircle(peers.relayUrl);
  const { account } = ann.core;
  const notifier = account.getUserNotifier(KEY);
  // Saved before anybody has read the stored record.
  await account.saveUserToDB(KEY, { mute: true });
  const known = { nickName: 'Bobby', followingList: ['a', 'b'], mute: true };
  expect(notifier.value).toMatchObject(known);

  await ann.enterCircle(peers.relayUrl);
  const after = ann.core.account.getUserNotifier(KEY);
  await vi.waitFor(() => expect(after.value).toMatchObject(known), 10_000);
});

test('what is stored never replaces what is newer', async ({ ann }) => {
  const { account, circle } = ann.core;
  const user = await account.saveUserToDB(KEY, { name: 'Old' });
  const told = vi.fn();
  account.getUserNotifier(KEY).subscribe(told);

  await circle.database.write(put(UserDBISAR, { ...user, name: 'Stored' }));
  expect(await account.getUserInfo(KEY)).toMatchObject({ name: 'Old' });
  expect(await account.getUserInfo(KEY, false)).toMatchObject({ name: 'Stored' });
  expect(told).toHaveBeenCalledTimes(1);

  const reading = account.getUserInfo(KEY, false);
  await account.saveUserToDB(KEY, { name: 'New' });
  expect(await reading).toMatchObject({ name: 'New' });
});

test('one person has one record, however their key is written', async ({ ann }) => {
  const { account } = ann.core;
  const user = await account.getUserInfo(KEY);
  const spellings = [KEY.toUpperCase(), `02${KEY}`];
  const others = [`03${KEY}`, KEY.slice(1), `${KEY}\n`, 'npub', ''];
  const found = await account.getUserInfos([...spellings, ...others]);
  expect([...found]).toEqual(spellings.map((key) => [key, user]));
});

test('people whom a text has made up are forgotten again, except for those on the screen', async ({
  ann,
}) => {
  const { account } = ann.core;
  const keyOf = (i: number) => i.toString(16).padStart(64, '0');
  const shown = account.getUserNotifier(keyOf(1));
  shown.subscribe(() => {});
  for (let i = 2; i < 7000; i++) {
    account.getUserNotifier(keyOf(i));
    if (i % 1000 === 0) await account.getUserInfo(keyOf(i)); // by then the others are looked up
  }
  await vi.waitFor(() => expect(account.userCache.size).toBeLessThan(5100));
  expect(account.getUserNotifier(keyOf(1))).toBe(shown);
  expect(account.userCache.has(keyOf(2000))).toBe(true); // somebody has asked for their profile
  expect(account.userCache.has(keyOf(2))).toBe(false);
});
