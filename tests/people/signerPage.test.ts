/*
 * Logs in with a key that a signer elsewhere holds and that wants a yes on its own web page. The
 * signer is told which page to name and gets a promise for the yes, which the test resolves when
 * it likes. The first login is cancelled while that promise is open; the second is approved.
 */
import { inject } from 'vitest';
import { withResolvers } from '../../src/platform/threads/withResolvers.ts';
import { newSigner } from '../support/newSigner.ts';
import { SignerElsewhere } from '../support/SignerElsewhere.ts';
import { button, expect, test } from './people.ts';

test('a login is approved on the page of the signer, or cancelled', async ({ person }) => {
  const signer = await SignerElsewhere.start(inject('relayUrl'), await newSigner());
  // The page of the signer is answered from here, so opening it needs no network.
  const phone = await person(async (context) => {
    await context.route('https://signer.example/**', (route) => route.fulfill({ body: 'Approve' }));
  });
  await button(phone, 'I have an account').click();
  await phone.getByLabel('nsec… or bunker://…').fill(signer.uri);
  const askSigner = async () => {
    await button(phone, 'Log in').click();
    await button(phone, 'OK').click();
    await expect(phone.getByText(/on a web page: signer\.example$/)).toBeVisible();
  };

  // The promise stays open until approve is called, which holds the login in its waiting state. It
  // has to be set before the signer is asked.
  const { promise: isGiven, resolve: approve } = withResolvers();
  signer.approval = { page: 'https://signer.example/approve?this', isGiven };
  await askSigner();
  await button(phone, 'Cancel').click();
  await expect(button(phone, 'Log in')).toBeEnabled();
  approve(); // nobody waits for it any more

  const { promise: isGivenNow, resolve: approveNow } = withResolvers();
  // The query differs from the first one, so the address below proves that the page of this login
  // opens and not that of the cancelled one.
  signer.approval = { page: 'https://signer.example/approve?that', isGiven: isGivenNow };
  await askSigner();
  // The wait begins together with the click, or a page that opens quickly could be missed.
  const [page] = await Promise.all([
    phone.context().waitForEvent('page'),
    button(phone, 'Open').click(),
  ]);
  await expect(page).toHaveURL('https://signer.example/approve?that');
  await page.close();
  signer.approval = undefined;
  approveNow();
  await expect(phone.getByRole('heading', { name: 'Join a circle' })).toBeVisible();
});
