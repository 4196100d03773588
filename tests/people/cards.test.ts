/*
 * Checks which requests a page makes when cards appear in a chat, and what taps on them do. The
 * first test sends a real person's key between two pages; the second uses `befriend` to send card
 * contents made by hand. Both collect request addresses in `asked`, starting after the people have
 * met, so that only traffic from then on counts.
 */
import { inject } from 'vitest';
import { qrCode } from '../support/qrCode.ts';
import { befriend } from './befriend.ts';
import { meet, readKey, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('a key alone is a card of its owner, whose picture loads with a tap and not before', async ({
  person,
}) => {
  const [ada, ben, cid] = await Promise.all([person(), person(), person()]);
  await Promise.all([
    meet(ada, ben, 'Hello Ada'),
    signUp(cid, 'Cid', { photo: await qrCode('Cid') }),
  ]);
  const asked: string[] = [];
  ada.on('request', (request) => {
    // Requests to the app's own address are left out, so what remains went to some other server.
    if (!request.url().startsWith(inject('appUrl'))) asked.push(request.url());
  });
  await write(ben, await readKey(cid));

  const chat = ada.getByRole('main').last();
  const card = chat.getByRole('button', { name: 'Cid', exact: true });
  const sign = chat.getByRole('button', { name: 'Show photo' });
  await expect(card).toBeVisible();
  await expect(sign).toBeVisible();
  // Checked once card and button are visible, as an empty list would prove nothing before the card
  // is drawn.
  expect(asked).toEqual([]);
  await sign.click();
  await expect(chat.locator('img[src^="blob:"]')).toBeVisible();
  expect(asked.length).toBeGreaterThan(0);
  await card.click();
  await expect(ada.getByRole('button', { name: 'Send a message' })).toBeVisible();
});

test('cards that somebody else has made stay small, ask no server, and lead nowhere harmful', async ({
  person,
}) => {
  const ada = await person();
  const { send } = await befriend(ada);
  const asked: string[] = [];
  ada.on('request', (request) => asked.push(request.url()));
  const card = (type: string, content: Record<string, string>) =>
    send('template', JSON.stringify({ type, content }));
  const name = `<b>Bold</b>\n\u202eright to left ${'long '.repeat(2000)}`;
  const picture = 'https://files.example/1.png';
  const link = 'javascript:alert(1)//http://';
  await card('3', { title: name, content: name, icon: picture, link });
  const authorDNS = 'cid@cake.example';
  const note = 'Plum #cake today: https://cake.example nostr:npub1xyz\nCome over!';
  const author = { authorDNS, authorIcon: picture, authorName: 'Cid', createTime: '1770000000' };
  await card('4', { ...author, image: picture, link, note });
  // As a time, 1e300 is far beyond the 8.64e15 milliseconds that a `Date` can hold. Formatting
  // such a date gives NaN, which must not reach the screen.
  await card('4', { authorName: 'Dan', note: 'From the end of time', createTime: '1e300' });

  const chat = ada.getByRole('main').last();
  // One picture in the first card, two in the second (author and image) and none in the third make
  // 3.
  await expect(chat.getByRole('button', { name: 'Show photo' })).toHaveCount(3);
  await expect(chat.getByText('From the end of time')).toBeVisible();
  await expect(chat).not.toContainText('NaN');
  const title = chat.getByRole('button', { name: '<b>Bold</b>' });
  // The title has over 10,000 characters, so its height stays below 250 only if the card cuts it.
  expect((await title.boundingBox())?.height).toBeLessThan(250);
  await title.click();
  await chat.getByText('Come over!').click();
  // Both made-up hosts contain "example", so this covers the pictures as well as the links, after
  // both cards have been tapped.
  expect(asked.filter((url) => url.includes('example'))).toEqual([]);
  expect(ada.context().pages()).toHaveLength(1);
});
