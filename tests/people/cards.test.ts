import { inject } from 'vitest';
import { qrCode } from '../support/qrCode.ts';
import { meet, readKey, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('a key alone is a card of its owner, whose picture loads with a tap and not before', async ({
  person,
}) => {
  const [ada, ben, cid] = await Promise.all([person(), person(), person()]);
  await Promise.all([meet(ada, ben, 'Hello Ada'), signUp(cid, 'Cid', await qrCode('Cid'))]);
  const asked: string[] = [];
  ada.on('request', (request) => {
    if (!request.url().startsWith(inject('appUrl'))) asked.push(request.url());
  });
  await write(ben, await readKey(cid));

  const chat = ada.getByRole('main').last();
  const card = chat.getByRole('button', { name: 'Cid', exact: true });
  const sign = chat.getByRole('button', { name: 'Show photo' });
  await expect(card).toBeVisible();
  await expect(sign).toBeVisible();
  expect(asked).toEqual([]);
  await sign.click();
  await expect(chat.locator('img[src^="blob:"]')).toBeVisible();
  expect(asked.length).toBeGreaterThan(0);
  await card.click();
  await expect(ada.getByRole('button', { name: 'Send a message' })).toBeVisible();
});
