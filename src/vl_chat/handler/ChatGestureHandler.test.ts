import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { openChat } from '../../../tests/clients/openChat.ts';
import { chatModule } from '../../../tests/support/chatModule.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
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
