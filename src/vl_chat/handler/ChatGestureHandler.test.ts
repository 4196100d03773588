import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { openChat } from '../../../tests/clients/openChat.ts';
import { chatModule } from '../../../tests/support/chatModule.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { openWebPage } from '../../vl_common/page/openWebPage.ts';
import { createModuleActionURI } from '../../vl_common/scheme/moduleActionLink.ts';

vi.mock('../../vl_common/page/openWebPage.ts', () => ({ openWebPage: vi.fn() }));

test('a card opens web pages and people, and nothing else', async ({ ann, bob }) => {
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  const ContactUserInfoPage = vi.fn(async () => {});
  await chat.app.modules.registerFeatureModule('vl_chat', chatModule({ ContactUserInfoPage }));
  const tap = (link: string) => {
    const metadata = { type: '3', content: { title: 'Cake', content: '', icon: '', link } };
    const { author } = chat;
    const message = { id: '1', author, createdAt: 0, isMe: false, roomId: '' } as const;
    chat.gestures.messagePressHandler({ ...message, type: 'custom', metadata });
  };
  const harmful = [
    'javascript:alert(1)//http://',
    'data:text/html,http://cake.example',
    'sovna://invite?code=1&relay=wss://relay.example',
    'cake',
    '',
  ];
  for (const link of harmful) tap(link);
  expect(openWebPage).not.toHaveBeenCalled();
  tap(' HTTPS://cake.example/1');
  expect(openWebPage).toHaveBeenCalledExactlyOnceWith('https://cake.example/1');
  const pubkey = bob.signer.publicKey;
  for (const link of [createModuleActionURI(pubkey), `nostr:${Nip19.encodePubkey(pubkey)}`]) {
    tap(link);
    await vi.waitFor(() => expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey }));
    ContactUserInfoPage.mockClear();
  }
});

test.for([
  ['blocked: you are not on the list', 'vl_common.relay_refuses'],
  ['invalid: created_at too far off', 'vl_common.check_date_and_time'],
] as const)('the red mark tells why: %s', async ([refusal, content], { ann, bob, relay }) => {
  await ann.enterCircle(relay.url);
  const chat = await openChat(ann, await startGroup(ann, [bob]));
  relay.toRelay = (frame, answer) => {
    if (frame[0] !== 'EVENT') return frame;
    answer('OK', frame[1].id, false, refusal);
    return undefined;
  };
  await chat.sender.sendTextMessage('Hello');
  const newest = () => chat.dataController.loaded.value.messages[0];
  await vi.waitFor(() => expect(newest()?.status).toBe(UIMessageStatus.error));
  const question = vi.spyOn(KnAlertDialog, 'show').mockResolvedValue(false);
  const message = newest();
  if (message) await chat.gestures.messageStatusPressHandler(message);
  const words = expect.objectContaining({ content: expect.stringContaining(content) });
  expect(question).toHaveBeenLastCalledWith(expect.anything(), expect.anything(), words);
});
