import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { attach, meet, openChat } from './chatting.ts';
import { expect, test } from './people.ts';
import { createAccount } from './signUp.ts';
import { takePhotos } from './takePhotos.ts';

/** In milliseconds, between two taps of a thumb that is too quick. */
const PAUSES = [50, 200, 400];
/** In milliseconds: by then the next page is there, and its buttons work. */
const LATE = 1000;

test('nothing dangerous happens by a double tap, and its question stays', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello');
  const button = (name: string) => ada.getByRole('button', { name, exact: true }).last();
  const deletion = ada.getByRole('menuitem', { name: 'Delete' });
  const question = ada.getByRole('alertdialog');
  const choice = ada.getByRole('dialog', { name: 'Delete' });

  for (const pause of PAUSES) {
    const greeting = ada.getByRole('main').last().getByText('Hello');
    await greeting.click({ button: 'right' });
    await doubleTap(deletion, pause);
    await leave(choice);
    await expect(greeting).toBeVisible();

    await button('Ben').click();
    await doubleTap(button('Block'), pause);
    await leave(question);
    await expect(button('Block')).toBeVisible();
    await button('Back').click();
    await button('Back').click();

    const row = ada.getByRole('listitem').filter({ hasText: 'Ben' });
    await row.click({ button: 'right' });
    await doubleTap(deletion, pause);
    await doubleTap(choice.getByRole('button', { name: 'Delete for me', exact: true }), pause);
    await leave(question);
    await expect(row).toBeVisible();

    await button('Settings').click();
    await button('Circle settings').click();
    await doubleTap(button('More'), pause);
    await doubleTap(button('Leave circle'), pause);
    await leave(question);
    await button('Back').click();
    await ada.getByRole('button', { name: /npub1/ }).click();
    for (const wayOut of ['Log out', 'Delete account']) {
      await doubleTap(button(wayOut), pause);
      await leave(question);
    }
    for (let step = 0; step < 2; step++) await ada.goBack(); // from the profile, and out of the drawer
    await openChat(ada, 'Ben');
  }
});

test.for([150, 700, 1400])(
  'a thumb that taps once more after %i ms neither ends a call nor begins one',
  async (pause, { person }) => {
    const [ada, ben] = await Promise.all([person(), person()]);
    await meet(ada, ben, 'Hello');
    const button = (page: Page, name: string) =>
      page.getByRole('button', { name, exact: true }).last();
    /** The taps of one end the call of the other, whose thumb is on its way already. */
    async function both(adas: string, bens: string) {
      const places = await Promise.all([placeOf(button(ada, adas)), placeOf(button(ben, bens))]);
      await Promise.all([tapTwice(ada, places[0], pause), tapTwice(ben, places[1], pause)]);
    }
    const linesOn = (page: Page) =>
      page
        .getByRole('main')
        .last()
        .getByRole('button', { name: /^Voice call./ });

    await doubleTap(button(ada, 'Voice call'), pause);
    await doubleTap(button(ben, 'Accept'), pause);
    for (const page of [ada, ben])
      await expect(page.getByRole('dialog').getByText('00:02')).toBeVisible();
    await both('Hang up', 'Hang up');
    for (const page of [ada, ben]) await expect(linesOn(page)).toHaveText([/Duration/]);

    await button(ada, 'Voice call').click();
    await both('Cancel', 'Decline');
    for (const page of [ada, ben]) {
      await expect(linesOn(page)).toHaveCount(2);
      await expect(page.getByRole('dialog')).toHaveCount(0);
    }
  },
);

test('a thumb that taps “Continue” once more does not join the relay that is suggested', async ({
  person,
}) => {
  const ada = await person();
  await createAccount(ada, 'Ada');
  await ada.getByRole('button', { name: 'Start without an invitation' }).click();
  await doubleTap(ada.getByRole('button', { name: 'Continue' }), LATE);
  await ada.getByRole('button', { name: 'Join', exact: true }).click({ trial: true });
});

test('a thumb that taps “Next” and “Create” once more neither founds a group nor calls anybody', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello');
  const button = (name: string) => ben.getByRole('button', { name, exact: true }).last();
  await expect(button('Video call')).toBeVisible(); // Ada has joined
  for (const name of ['Back', 'New message', 'New group']) await button(name).click();
  await ben.getByRole('main').last().getByRole('button', { name: 'Ada' }).click();
  await doubleTap(button('Next'), LATE);
  await doubleTap(button('Create'), LATE);
  await button('Video call').click({ trial: true }); // no call lies above it
});

test('a thumb that taps once more after a second calls nobody, shows no key and chooses nothing', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello');
  await attach(ben, 'Photos', await takePhotos(ben, [400]));
  const button = (name: string | RegExp) => ada.getByRole('button', { name, exact: true }).last();

  let saved = 0;
  ada.on('download', () => saved++);
  await button('[Photo]').click();
  await doubleTap(button('Save photo'), LATE);
  expect(saved).toBe(1);
  await doubleTap(button('Close'), LATE);
  await button('Video call').click({ trial: true }); // no call lies above it
  await ada.getByRole('main').last().getByText('Hello').click({ button: 'right' });
  await doubleTap(ada.getByRole('menuitem', { name: 'Report' }), LATE);
  await doubleTap(button('Cancel'), LATE);
  await button('Video call').click({ trial: true });

  await doubleTap(button('Back'), 600);
  await button('Settings').click();
  await button('Preferences').click();
  await doubleTap(button(/^Language/), LATE);
  for (let page = 0; page < 2; page++) await button('Back').click(); // it is still called that
  await button(/npub1/).click();
  await doubleTap(button('Keys'), LATE);
  await button('Show private key').click({ trial: true });
  await button('Back').click();
  await doubleTap(button('Log out'), LATE);
  await button('Copy key').click({ trial: true });
});

async function doubleTap(button: Locator, pause: number): Promise<void> {
  await tapTwice(button.page(), await placeOf(button), pause);
}

/** Returns the middle of a button, once it stands still and can be reached. */
async function placeOf(button: Locator): Promise<[x: number, y: number]> {
  await button.click({ trial: true });
  const box = await button.boundingBox();
  if (!box) throw new Error('The button has gone');
  return [box.x + box.width / 2, box.y + box.height / 2];
}

async function tapTwice({ touchscreen }: Page, place: [number, number], pause: number) {
  const first = touchscreen.tap(...place); // a busy page answers late, and no thumb waits for it
  await setTimeout(pause);
  await Promise.all([first, touchscreen.tap(...place)]);
}

/** It has outlived the second tap: one that was answered would be on its way out. */
async function leave(question: Locator): Promise<void> {
  await question.getByRole('button').first().click({ trial: true });
  await question.page().keyboard.press('Escape');
  await expect(question).toBeHidden();
}
