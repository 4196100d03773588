/*
 * A small site records each request, and the test compares that record with what two people do
 * with a link to it. The sender's app may fetch the page and its picture once, while the reader's
 * app may ask for nothing until a tap. Since `asked` is emptied at each check, every comparison
 * covers just the steps since the last one.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { qrCode } from '../support/qrCode.ts';
import { handOver, meet, write } from './chatting.ts';
import { expect, test } from './people.ts';

const chat = (page: Page) => page.getByRole('main').last();

test('a site hears of a link from its sender, once, and from its reader with a tap', async ({
  person,
}) => {
  const { address, asked } = await serveCake();
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  await ben.evaluate(() => navigator.serviceWorker.ready);
  await write(ben, `Look: ${address}/cake`);
  await expect(chat(ben).getByRole('button', { name: 'Plum cake' })).toBeVisible();
  await expect(chat(ben).locator('img[src^="blob:"]')).toBeVisible();
  await expect(chat(ada).getByText('Look:')).toBeVisible();
  await ben.reload();
  await ben.getByRole('listitem').filter({ hasText: 'Ada' }).getByRole('button').click();
  await expect(chat(ben).getByRole('button', { name: 'Plum cake' })).toBeVisible();
  // One set of requests, although Ben's page was loaded again and Ada has received the message:
  // neither has asked the site anew.
  expect(asked.splice(0)).toEqual(['HEAD /cake', 'GET /cake', 'GET /cake.png']);

  await handOver(ben, { text: `${address}/cake` });
  await ben.getByRole('button', { name: 'Ada', exact: true }).click();
  await ben.getByRole('alertdialog').getByRole('button', { name: 'Send' }).click();
  const card = chat(ada).getByRole('button', { name: 'Plum cake' });
  await expect(card).toBeVisible();
  expect(asked.splice(0)).toEqual(['HEAD /cake', 'GET /cake', 'GET /cake.png']);
  await chat(ada).getByRole('button', { name: 'Show photo' }).click();
  await expect(chat(ada).locator('img[src^="blob:"]')).toBeVisible();
  // The card itself came without a request from Ada; her tap fetches the picture and nothing else.
  expect(asked.splice(0)).toEqual(['GET /cake.png']);
  // Waiting starts together with the click, so the new page cannot open unnoticed.
  const [site] = await Promise.all([ada.context().waitForEvent('page'), card.click()]);
  await expect(site).toHaveURL(`${address}/cake`);
});

/** A site that lets others read it. */
async function serveCake() {
  const picture = await qrCode('cake');
  const page = '<title>Plum cake</title><meta name="description" content="With butter">';
  const asked: string[] = [];
  const server = createServer(({ method, url = '' }, response) => {
    // Browsers ask for this icon on their own when a site is opened, which would disturb the exact
    // lists.
    if (url !== '/favicon.ico') asked.push(`${method} ${url}`);
    response.setHeader('access-control-allow-origin', '*');
    const isPicture = url === '/cake.png';
    response.setHeader('content-type', isPicture ? 'image/png' : 'text/html');
    const head = '<meta property="og:title" content="Plum cake"><meta property="og:image"';
    // The picture's address is relative, so the app has to resolve it against the page's. For
    // HEAD, Node sends the headers and drops the body.
    response.end(isPicture ? picture : `${page}${head} content="/cake.png">`);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, asked };
}
