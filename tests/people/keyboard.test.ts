import { expect, test } from './people.ts';
import { reach } from './reach.ts';

test('the keyboard alone leads into the app and through it, and back the same way', async ({
  person,
}) => {
  const ada = await person();
  const { keyboard } = ada;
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
  await expect(ada.getByRole('alertdialog').locator(':focus')).toBeVisible();
  await leave('Delete account', 'Escape');
  await leave(/npub1/, 'Back');
  await leave(/^Settings/, 'Escape');
});
