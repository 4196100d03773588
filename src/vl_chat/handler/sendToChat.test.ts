import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { appOf, keepChats, openChat, textsIn } from '../../../tests/clients/openChat.ts';
import { sendSystemMessage, sendTemplateMessage } from './sendToChat.ts';

test('a card and a notice reach a chat that is not open, and nobody without one', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  keepChats(ann);
  await ann.leaveCircle();
  await ann.enterCircle(peers.relayUrl);
  const group = await startGroup(ann, [bob]);
  const chat = await openChat(bob, group);
  const app = appOf(ann);
  const card = { title: 'Cake', subTitle: 'With plums', link: 'https://cake.example' };
  await sendTemplateMessage(app, bob.signer.publicKey, card);
  const content = { title: 'Cake', content: 'With plums', icon: '', link: card.link };
  const metadata = { type: '3', content };
  await vi.waitFor(() =>
    expect(chat.dataController.loaded.value.messages[0]).toMatchObject({ metadata }),
  );
  await vi.waitFor(() => sendSystemMessage(app, group.privateGroupId, 'The cake is ready'));
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(['The cake is ready']));
  await expect(sendTemplateMessage(app, cid.signer.publicKey, card)).rejects.toThrow('no chat');
});
