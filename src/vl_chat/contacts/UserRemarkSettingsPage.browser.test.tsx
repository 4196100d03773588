import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { AppContext, type VLApp } from '../../vl_common/VLApp.ts';
import { UserRemarkSettingsPage } from './UserRemarkSettingsPage.tsx';

test('a name that could not be saved stays in the field, with what to do', async () => {
  const { overlays, draw } = await showWidget(null);
  const updateContactNickName = () => Promise.reject(new Error('The database is closed'));
  const core = { contacts: { updateContactNickName } };
  const client = { login: { state: new ValueNotifier({ core }) } };
  draw(
    <AppContext value={{ client, overlays } as unknown as VLApp}>
      <UserRemarkSettingsPage user={newUser('ab'.repeat(32))} />
    </AppContext>,
  );
  const field = page.getByRole('textbox');
  await field.fill('Grandma');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Couldn’t save the name. Try again.')).toBeVisible();
  await expect.element(field).toHaveValue('Grandma');
});
