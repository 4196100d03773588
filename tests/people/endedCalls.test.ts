import type { Page } from 'playwright';
import { inject } from 'vitest';
import { call, isMicrophoneOn, tap, watchMicrophone } from './calling.ts';
import { meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';

/** In milliseconds. A phone that has to notice by itself that nobody answers takes twenty seconds. */
const PATIENCE = 8000;

test('whatever ends a call, nobody is heard afterwards', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(watchMicrophone), person(watchMicrophone)]);
  await meet(ada, ben, 'Hello');

  /** Calls, does what ends the call, and expects that both microphones are off soon after the last tap. */
  async function endWith(...steps: (string | RegExp | (() => Promise<unknown>))[]): Promise<void> {
    await call(ada, ben, 'Voice call');
    expect([await isMicrophoneOn(ada), await isMicrophoneOn(ben)]).toEqual([true, true]);
    await tap(ada, 'Back');
    for (const step of steps) {
      if (typeof step === 'function') await step();
      else await tap(ada, step);
    }
    for (const page of [ada, ben])
      await expect.poll(() => isMicrophoneOn(page), { timeout: PATIENCE }).toBe(false);
    await expect(ben.getByRole('dialog', { name: 'Voice call' })).toHaveCount(0);
  }
  const fromMenu = (name: string) => async () => {
    await ada.getByRole('listitem').filter({ hasText: 'Ben' }).click({ button: 'right' });
    await ada.getByRole('menuitem', { name }).click();
  };

  await endWith(() => ada.reload());
  await openChat(ada, 'Ben');

  await endWith('Ben', 'Block', 'Block');
  await tap(ada, 'Back');
  await tap(ada, /^Voice call ?Duration/); // does not call somebody who is blocked
  await tap(ada, 'Unblock');

  await ada.goto(`/sovna/invite?${inject('invitation')}`);
  await tap(ada, 'Join circle');
  await expect(ada.getByRole('banner').getByText('family')).toBeVisible();
  await goHome(ada);
  await endWith('Back', 'Settings', /^family/, async () => {
    await expect(ada.getByRole('alertdialog')).toContainText('Your call will end');
    await tap(ada, 'Switch circle');
  });
  await goHome(ada);

  await endWith('Back', fromMenu('Delete'), 'Delete for me', 'Delete');
  await expect(ada.getByRole('listitem').filter({ hasText: 'Ben' })).toHaveCount(0);
  await write(ben, 'Are you there?');
  await openChat(ada, 'Ben');

  await endWith('Back', fromMenu('Delete'), 'Delete for me and Ben', 'Delete for everyone');
});

/** Goes back to the circle where Ben is. */
async function goHome(page: Page): Promise<void> {
  for (const button of ['Settings', /^127\.0\.0\.1/, 'Switch circle']) await tap(page, button);
  await openChat(page, 'Ben');
}
