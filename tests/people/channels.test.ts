import { neventEncode } from 'nostr-tools/nip19';
import { generateSecretKey } from 'nostr-tools/pure';
import { inject } from 'vitest';
import { secondsNow } from '../../dev/relay/events.ts';
import { sign, TestClient } from '../../dev/relay/TestClient.ts';
import { openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { putOnline } from './putOnline.ts';
import { signUp } from './signUp.ts';

test('a link in a chat leads into a channel, which people read back to its beginning', async ({
  person,
}) => {
  const id = await fillChannel('Night trains', 250);
  const ada = await person();
  const extendedFeatures = { badges: [], lightningDomain: 'money.example' };
  const operator = { ...JSON.parse(process.env.VITE_OPERATOR ?? ''), extendedFeatures };
  await ada.goto(await putOnline(operator));
  await signUp(ada, 'Ada');
  await ada.getByRole('button', { name: 'New message' }).click();
  await ada.getByRole('button', { name: 'Note to self' }).click();
  await ada.getByRole('alertdialog').getByRole('button', { name: 'Continue' }).click();
  const link = neventEncode({ id, kind: 40, relays: [inject('relayUrl')] });
  await write(ada, `Look: nostr:${link}`);
  await ada.getByRole('link', { name: link }).click();
  const chat = ada.getByRole('main').last();
  await expect(chat.getByText('Message 250', { exact: true })).toBeVisible();
  await expect(chat.getByText('You can only read here')).toBeVisible();
  await expect(chat.getByRole('textbox')).toBeHidden();

  await ada.reload();
  await openChat(ada, 'Night trains');
  await expect(chat.getByText('Message 250', { exact: true })).toBeVisible();
  await chat.getByText('Message 250', { exact: true }).hover();
  await expect(async () => {
    await ada.mouse.wheel(0, -3000);
    await expect(chat.getByText('Message 1', { exact: true })).toBeVisible({ timeout: 100 });
  }).toPass({ intervals: [50] });
});

/** Returns the channel's id. */
async function fillChannel(name: string, messages: number): Promise<string> {
  const client = await TestClient.connect(inject('relayUrl'));
  const key = generateSecretKey();
  const start = secondsNow() - 10_000;
  const channel = sign(key, 40, [], JSON.stringify({ name }), start);
  await client.publish(channel);
  for (let i = 1; i <= messages; i++)
    await client.publish(sign(key, 42, [['e', channel.id, '', 'root']], `Message ${i}`, start + i));
  return channel.id;
}
