import type { Client } from '../src/app/Client.ts';
import { Account } from '../src/chatcore/account/Account.ts';
import { newUser, UserDBISAR } from '../src/chatcore/account/UserDBISAR.ts';
import { OpenCircle } from '../src/chatcore/circle/OpenCircle.ts';
import { put } from '../src/chatcore/common/database/recordType.ts';
import { Event } from '../src/nostr/Event.ts';
import { generate64RandomHexChars, generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { longestTask, middleOf } from './timing.ts';

const USERS = 10_000;
const PROFILES = 500;

/** How soon the signed-in user can be shown, and how soon everybody else. */
export async function readUsers({ needs }: Client): Promise<string[]> {
  const signer = new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr);
  const enter = () =>
    OpenCircle.open({
      needs,
      signer,
      circleId: 'users',
      circleRelayUrl: '',
      databaseKey: 'a1'.repeat(32),
    });

  const first = await enter();
  const keys = Array.from({ length: USERS }, generate64RandomHexChars);
  const users = [signer.publicKey, ...keys].map((key) => ({
    ...newUser(key),
    about: 'x'.repeat(100),
  }));
  await first.database.write(put(UserDBISAR, ...users));
  await first.close();

  const own: number[] = [];
  const all: number[] = [];
  const profiles: number[] = [];
  const longest = await longestTask(async () => {
    const circle = await enter();
    const account = new Account(circle);
    const start = performance.now();
    await account.init();
    own.push(performance.now() - start);
    while (account.userCache.size <= USERS) await new Promise(requestAnimationFrame);
    all.push(performance.now() - start);
    profiles.push(await takeProfiles(account, keys.splice(0, PROFILES)));
    await circle.close();
  });
  return [
    `show the own profile among 10,000 users: ${middleOf(own).toFixed(1)} ms`,
    `read all of them: ${middleOf(all).toFixed(0)} ms, no pause longer than ${longest.toFixed(0)} ms`,
    `take in 500 new profiles: ${middleOf(profiles).toFixed(1)} ms`,
  ];
}

/** Takes in profiles. Fails when a row would be drawn again without a reason. */
async function takeProfiles(account: Account, keys: string[]): Promise<number> {
  let drawings = 0;
  for (const notifier of account.userCache.values()) notifier.subscribe(() => drawings++);
  const content = JSON.stringify({ name: 'Ann', about: 'x'.repeat(100) });
  const events = keys.map((key) => Event.unsigned({ kind: 0, content }, key));
  const start = performance.now();
  await Promise.all(events.map((event) => account.profile.handleEvent(event)));
  const time = performance.now() - start;
  if (drawings !== keys.length) throw new Error(`${drawings} rows were drawn again`);
  return time;
}
