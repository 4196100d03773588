/*
 * Two tests check where the focus is: one walks from the first screen through the settings with
 * keys alone, the other expects the message field to be ready on a device with a mouse. The first
 * one builds on `press`, which moves the focus to a button and hits Enter, and on `leave`, which
 * closes a screen and demands that the focus is back on the button that opened it.
 */
import type { BrowserContext } from 'playwright';
import { openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { reach } from './reach.ts';
import { signUp } from './signUp.ts';

test('the keyboard alone leads into the app and through it, and back the same way', async ({
  person,
}) => {
  const ada = await person();
  const { keyboard } = ada;
  // The locator is evaluated anew at each use, and `last` picks the latest match in the document
  // if several screens have such a button.
  const button = (name: string | RegExp) => ada.getByRole('button', { name }).last();
  const press = async (name: string | RegExp) => {
    await reach(button(name));
    await keyboard.press('Enter');
  };
  const leave = async (opener: string | RegExp, way: 'Back' | 'Escape') => {
    if (way === 'Back') await press('Back');
    else await keyboard.press('Escape');
    await expect(button(opener)).toBeFocused();
  };

  await press('Create an account');
  await reach(ada.getByLabel('First name'));
  await keyboard.type('Ada');
  await press('Next');
  await press(/^Start without an invitation/);
  await press('Continue');
  await expect(ada.getByLabel('Relay', { exact: true })).toBeFocused();
  await leave('Continue', 'Escape');
  // Enter goes straight to "Continue", since `leave` has just proved that it has the focus.
  await keyboard.press('Enter');
  await press('Join');
  await expect(ada.getByRole('heading', { name: 'Chats' })).toBeVisible();

  await press(/^Settings/);
  await press('Join a circle');
  await leave('Join a circle', 'Back');
  await press(/npub1/);
  await press('Keys');
  await leave('Keys', 'Back');
  await press('Delete account');
  // The focus must have moved into the dialog, not stayed on the button behind it.
  await expect(ada.getByRole('alertdialog').locator(':focus')).toBeVisible();
  await leave('Delete account', 'Escape');
  await leave(/npub1/, 'Back');
  await leave(/^Settings/, 'Escape');
});

test('people with a mouse type as soon as a chat is open', async ({ person }) => {
  const ada = await person(bringMouse);
  await signUp(ada, 'Ada');
  await ada.getByRole('button', { name: 'New message' }).click();
  await ada.getByRole('button', { name: 'Note to self' }).click();
  await ada.getByRole('button', { name: 'Continue' }).click();
  await write(ada, 'Milk');
  await ada.getByRole('button', { name: 'Back' }).last().click();
  await openChat(ada, 'Note to self');
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeFocused();
});

/** The browser of a phone says that it has none. */
async function bringMouse(phone: BrowserContext): Promise<void> {
  // A query such as "(hover: hover)" becomes "all", which matches on every device, while a query
  // about dark colours passes unchanged.
  await phone.addInitScript(() => {
    const ask = window.matchMedia.bind(window);
    window.matchMedia = (query) => ask(query.includes('hover: hover') ? 'all' : query);
  });
}
