import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { say, startGroup } from '../../tests/clients/groups.ts';
import { appOf } from '../../tests/clients/openChat.ts';
import type { Person } from '../../tests/clients/Person.ts';
import { LastChats } from '../vl_common/hub/LastChats.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { keepSessions } from './keepSessions.ts';
import { namesIn } from './namesIn.ts';

/** What a start that begins now would show: the text of each chat, and who has written it. */
async function shownNext({ client }: Person, owner = client.login.currentPubkey) {
  const lastChats = new LastChats(client.host.secureStore);
  await lastChats.recall(Promise.resolve(owner));
  const chats = lastChats.shown.value;
  return chats?.rows.map(({ content, contentSender = '' }) => {
    const sender = namesIn(chats).account.getUserNotifier(contentSender).value;
    return [getUserShowName(sender), content];
  });
}

test('the next start shows the chats that were there, and nothing that has gone since', async ({
  ann,
  bob,
}) => {
  await ann.core.account.syncMe({ name: 'Ann' });
  ann.client.hub.sessionMessageTextBuilder = ({ decryptContent: content }) => ({
    content,
    isWritten: true,
  });
  keepSessions(appOf(ann));
  const chat = await startGroup(ann, [bob]);
  await say(ann, chat, 'hello');
  await vi.waitFor(async () => expect(await shownNext(ann)).toEqual([['Ann', 'hello']]), 10_000);

  await ann.client.hub.sessions?.clearHistory(chat.privateGroupId);
  await vi.waitFor(async () => expect(await shownNext(ann)).toBeUndefined(), { interval: 1 });
  await vi.waitFor(async () => expect(await shownNext(ann)).toEqual([['Ann', '']]), 10_000);

  await ann.client.login.logoutCircle();
  expect(await shownNext(ann)).toBeUndefined();
});

test('nobody sees the chats of somebody else', async ({ ann, bob }) => {
  keepSessions(appOf(ann));
  await startGroup(ann, [bob]);
  await vi.waitFor(async () => expect(await shownNext(ann)).toHaveLength(1), 10_000);
  expect(await shownNext(ann, bob.signer.publicKey)).toBeUndefined();
  expect(await shownNext(ann)).toBeUndefined(); // what was found in the wrong hands is gone
});
