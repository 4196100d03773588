import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { say, startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, openChat, textsIn } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import type { ChatState } from '../../vl_chat_ui/chat/Chat.tsx';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';

const linkTo = ({ signer }: Person) => `nostr:${Nip19.encodeShareableEntity(signer.publicKey, [])}`;

test('people stay named in a draft, and in a text that was not sent', async ({ ann, bob, cid }) => {
  const group = await startGroup(ann, [bob, cid]);
  for (const { signer } of [bob, cid])
    await ann.core.account.saveUserToDB(signer.publicKey, { name: 'Kim', nickName: 'My love' });
  const chat = await openChat(ann, group);
  const field = showField(chat);
  const { mentionHandler } = chat;
  const { candidates } = mentionHandler;
  field.type('@ki');
  expect(candidates.value.map(({ pubKey }) => pubKey)).toEqual(
    group.members.filter((member) => member !== ann.signer.publicKey),
  );
  for (const user of candidates.value)
    if (user.pubKey === bob.signer.publicKey) mentionHandler.mentionUserListOnPressed(user);
  mentionHandler.addMentionText(cid.signer.publicKey);
  expect(chat.inputController.value).toBe('@Kim @Kim ');
  expect(candidates.value).toEqual([]);

  chat.dispose();
  const again = await openChat(ann, group);
  showField(again);
  const typed = again.inputController.value;
  expect(typed).toBe('@Kim @Kim ');
  vi.spyOn(ann.core.groups.chat, 'getSendPrivateGroupMessageEvent').mockRejectedValueOnce(
    new Error('The signer is away'),
  );
  again.inputController.value = '';
  expect(await again.sendText(typed)).toBe(false);
  again.inputController.value = typed;
  again.inputController.value = '';
  expect(await again.sendText(typed)).toBe(true);
  expect(textsIn(again)).toEqual([`${linkTo(bob)} ${linkTo(cid)} `]);
});

test('a chat is marked while there is an unseen message that names the user', async ({
  ann,
  bob,
  cid,
}) => {
  keepChats(bob);
  keepChats(cid);
  const group = await startGroup(ann, [bob, cid]);
  await say(ann, group, `${linkTo(bob)} come`);
  await say(ann, group, 'Everybody');
  // The first one is the invitation.
  await vi.waitFor(async () => expect(await rowOf(cid, group)).toMatchObject({ unreadCount: 3 }));
  expect(await rowOf(cid, group)).toMatchObject({ mentionMessageIds: [] });
  await vi.waitFor(async () => expect(await rowOf(bob, group)).toMatchObject({ unreadCount: 3 }));
  const [id = ''] = (await rowOf(bob, group))?.mentionMessageIds ?? [];
  expect(id).not.toBe('');

  await bob.core.messages.deleteMessagesFromDB([id]);
  await vi.waitFor(async () =>
    expect(await rowOf(bob, group)).toMatchObject({ mentionMessageIds: [] }),
  );
  await say(ann, group, `${linkTo(bob)} come!`);
  const isMarked = async () => (await rowOf(bob, group))?.mentionMessageIds.length === 1;
  await vi.waitUntil(isMarked);
  const chat = await openChat(bob, group);
  await vi.waitUntil(async () => !(await isMarked()));
  await say(ann, group, `${linkTo(bob)} now!`);
  await vi.waitFor(() => expect(textsIn(chat)).toHaveLength(3));
  expect(await isMarked()).toBe(false);
});

const rowOf = ({ client }: Person, { privateGroupId }: GroupDBISAR) =>
  client.hub.sessions?.getSessionModel(privateGroupId);

/** As the page does: what is typed comes at the end. */
function showField(chat: ChatGeneralHandler) {
  const { inputController } = chat;
  const inputField = {
    get selectionStart() {
      return inputController.value.length;
    },
    get selectionEnd() {
      return inputController.value.length;
    },
    focus() {},
    setSelectionRange() {},
  };
  chat.chatState = { inputField } as unknown as ChatState;
  return {
    type(text: string) {
      inputController.value += text;
    },
  };
}
