import { expect, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { test } from '../../../tests/clients/clients.ts';
import { newDevice } from '../../../tests/clients/newDevice.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { Client } from '../../app/Client.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { ChatSessionModelISAR } from '../hub/ChatSessionModelISAR.ts';

test('the demo account finds a circle and a conversation, once', async ({ peers }) => {
  const keys = [generate64RandomHexChars(), generate64RandomHexChars()];
  const [demo, contact] = await Promise.all(keys.map((key) => newSigner(key)));
  if (!demo || !contact) throw new Error('Nobody is there');
  const operator = localOperator(peers);
  operator.demo = {
    accountKey: demo.publicKey,
    accountPicture: 'https://pictures.example/1',
    relayUrl: peers.relayUrl,
    contactKey: contact.publicKey,
    contactPicture: 'https://pictures.example/2',
  };
  const { hub, login } = new Client(newDevice(), operator);
  const didSessionUpdate = vi.fn();
  hub.addObserver({ didSessionUpdate });
  const messages = () => login.state.value.core?.messages.loadMessagesFromDB({});

  for (const key of keys) {
    await login.loginWithPrivateKey(key);
    await login.joinCircle(peers.relayUrl);
    const isDemo = key === keys[0];
    await expect.poll(messages).toHaveLength(isDemo ? 3 : 0);
    await login.logoutAccount();
  }
  expect(didSessionUpdate).toHaveBeenCalledOnce();

  await login.loginWithPrivateKey(keys[0] ?? '');
  const { core } = login.state.value;
  expect(core?.account.getUserNotifier(contact.publicKey).value.name).toBe('Sovna Demo');
  expect(await core?.circle.database.find(ChatSessionModelISAR)).toHaveLength(1);
  await login.logoutAccount();
  expect(didSessionUpdate).toHaveBeenCalledOnce();
});
