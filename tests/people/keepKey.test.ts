/*
 * Three browser tests follow a user's key out of the app: once while logging out, and twice
 * through a dialog that advises people with a chat to keep it. The first proves that the copied
 * text opens the account again, the other two that the advice comes after the chat is left and
 * what it says. All of them get the key through `copyKey`, which presses the button in the open
 * dialog and reads the clipboard.
 */
import type { Page } from 'playwright';
import { follow, openChat, readInvitation, write } from './chatting.ts';
import { expect, tap, test } from './people.ts';
import { shiftClock } from './shiftClock.ts';
import { signUp } from './signUp.ts';
import { startRelay } from './startRelay.ts';

test('whoever logs out is offered their key, and comes back with it', async ({ person }) => {
  const ada = await person();
  await signUp(ada, 'Ada');
  await tap(ada, 'Settings', /npub1/, 'Log out');
  const dialog = ada.getByRole('alertdialog');
  // The key has to be taken while the dialog is open, because the login below needs it.
  const key = await copyKey(ada);
  await expect(dialog.getByRole('status')).toContainText('paste it into a safe place');
  await dialog.getByRole('button', { name: 'Log out' }).click();

  await tap(ada, 'I have an account');
  await ada.getByRole('textbox').fill(key);
  await tap(ada, 'Log in');
  await expect(ada.getByRole('heading', { name: 'Chats' })).toBeVisible();
});

test('where the browser deletes what nobody opens, people with a chat hear once what to do', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  // An init script takes effect with the next load, hence the reload before signing up.
  await ada.addInitScript(() => {
    Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' });
  });
  await ada.reload();
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben')]);
  await follow(ada, await readInvitation(ben));
  await write(ada, 'Hello Ben');
  const advice = ada.getByRole('alertdialog', { name: 'Keep your account' });
  await expect(advice).toBeHidden();
  await tap(ada, 'Back');
  await expect(advice).toContainText('“Add to Home Screen”');
  expect(await copyKey(ada)).toMatch(/^nsec1/);
  await advice.getByRole('button', { name: 'OK' }).click();
  await expect(advice).toBeHidden();

  await ada.reload();
  await expect(ada.getByRole('listitem').filter({ hasText: 'Hello Ben' })).toBeVisible();
  // It would come with all that waits until there is time, like the drawer.
  await expect(ada.getByText('Join a circle')).toBeAttached();
  // `toBeHidden` passes at once if the dialog is merely late, so the test first waits until the
  // page is idle.
  await ada.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
  await expect(advice).toBeHidden();
});

test('after a day, people with a chat are told once to save their key', async ({ person }) => {
  // The day passes on the phone only, so the relay must not compare dates with its own.
  const relay = await startRelay({
    mostAhead: Number.POSITIVE_INFINITY,
    authentication: 'never',
  });
  const circle = { relay: relay.url };
  // Only Ada's clock is shifted; Ben's phone keeps the real time.
  const [ada, ben] = await Promise.all([person((phone) => shiftClock(phone, 0)), person()]);
  await Promise.all([signUp(ada, 'Ada', circle), signUp(ben, 'Ben', circle)]);
  await follow(ada, await readInvitation(ben));
  await write(ada, 'Hello Ben');
  await shiftClock(ada.context(), 25);
  await ada.reload();
  await openChat(ada, 'Ben');
  await tap(ada, 'Back');
  const advice = ada.getByRole('alertdialog', { name: 'Keep your account' });
  await expect(advice).toContainText('If you lose this device');
  expect(await copyKey(ada)).toMatch(/^nsec1/);
  await advice.getByRole('button', { name: 'OK' }).click();
  await expect(advice).toBeHidden();
});

async function copyKey(page: Page): Promise<string> {
  // Without these permissions the page could not read the clipboard below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  // No name is given, so that this serves both dialogs. Exactly one may be open.
  const dialog = page.getByRole('alertdialog');
  await dialog.getByRole('button', { name: 'Copy key' }).click();
  // The label changes after the click; reading earlier could return what the clipboard held
  // before.
  await expect(dialog.getByRole('button', { name: 'Copied' })).toBeVisible();
  return page.evaluate(() => navigator.clipboard.readText());
}
