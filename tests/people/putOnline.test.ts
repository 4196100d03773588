/*
 * Builds the app, serves its files from a plain server and uses them in browsers. `putOnline`
 * returns the address. Without an operator, Ada has to name a relay herself before she can invite
 * Ben. With an operator made from local peers, a client that isn't this app writes to Ada, reads
 * her answer and writes again, and the order of the three texts has to stay.
 */
import { inject, onTestFinished } from 'vitest';
import { localFeatures, localOperator } from '../../dev/localOperator.ts';
import { startPeers } from '../../dev/startPeers.ts';
import { Nip19 } from '../../src/nostr/codecs/identifiers/Nip19.ts';
import { OtherApp } from '../support/OtherApp.ts';
import { expectConversation, openChat, readInvitation, readKey, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { putOnline } from './putOnline.ts';
import { createAccount, joinRelay, signUp } from './signUp.ts';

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
  // The invitation has to lead back to wherever the app is served. The address ends with a slash
  // already.
  expect(invitation).toContain(`${url}sovna/invite?`);

  const friend = await person();
  // The path is a folder's, and plain web servers send people on to the name with a slash.
  await friend.goto(invitation.replace('?', '/?'));
  await createAccount(friend, 'Ben');
  await friend.getByRole('button', { name: 'Join circle' }).click();
  await expect(friend.getByRole('button', { name: 'Send a message' })).toBeVisible();
});

test('where circles are open to other apps, somebody writes with one, the user answers, and they read it', async ({
  person,
}) => {
  const peers = await startPeers();
  onTestFinished(peers.close);
  const extendedFeatures = localFeatures(peers.fileUrl);
  const url = await putOnline({ ...localOperator(peers), extendedFeatures });
  const ada = await person();
  await ada.goto(url);
  await signUp(ada, 'Ada');
  const eve = await OtherApp.connect(peers.relayUrl);
  // Clean-up runs in reverse, so Eve disconnects before the peers close.
  onTestFinished(() => eve.close());
  // The name in this profile is what `openChat` looks for below.
  await eve.publish({ kind: 0, content: JSON.stringify({ name: 'Eve' }) });
  // `readKey` gives the key in its encoded form, and the other app takes it decoded.
  const key = Nip19.decodePubkey(await readKey(ada));
  await eve.write([key], '1: Hello Ada');
  await openChat(ada, 'Eve');
  await expectConversation(ada, '1: Hello Ada');
  await write(ada, '2: Hello Eve');
  // Polled, because the answer is still travelling. Comparing the whole list also rules out
  // duplicates.
  await expect.poll(() => eve.read()).toEqual(['2: Hello Eve']);
  // People take their time: answers of one second would stand in the order of their keys.
  const createdAt = Math.floor(Date.now() / 1000) + 2;
  await eve.writeUnwrapped(key, '3: How are you?', { createdAt });
  await expectConversation(ada, '1: Hello Ada', '2: Hello Eve', '3: How are you?');

  // The order has to survive a fresh start of the page.
  await ada.reload();
  await openChat(ada, 'Eve');
  await expectConversation(ada, '1: Hello Ada', '2: Hello Eve', '3: How are you?');
});
