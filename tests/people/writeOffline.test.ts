/*
 * Checks that texts written while the relay is gone stay on the phone, are marked as waiting, and
 * go out when the app is opened again with the relay back. The test has a relay of its own because
 * it switches it off and on. Closing a page stands for killing the app, and a shifted clock for
 * the days between.
 */
import type { BrowserContext, Page } from 'playwright';
import { expectConversation, follow, join, openChat, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { shiftClock } from './shiftClock.ts';
import { signUp } from './signUp.ts';
import { startRelay } from './startRelay.ts';

test('what somebody writes without a network arrives two days later, after the app was killed', async ({
  person,
}) => {
  // Days pass on the phones only, so the relay must not compare their dates with its own.
  const relay = await startRelay({
    mostAhead: Number.POSITIVE_INFINITY,
    authentication: 'never',
  });
  const anHourAhead = (phone: BrowserContext) => shiftClock(phone, 1);
  const [ada, ben] = await Promise.all([person(anHourAhead), person(anHourAhead)]);
  const circle = { relay: relay.url };
  await Promise.all([signUp(ada, 'Ada', circle), signUp(ben, 'Ben', circle)]);
  await follow(ben, await readInvitation(ada));
  await write(ben, '1: Hello');
  await join(ada, 'Ben');
  await expectConversation(ada, '1: Hello');

  // Ben goes before the relay does, so he cannot have seen any of the three texts that follow.
  await ben.close();
  await relay.goAway();
  for (const text of ['2: I am', '3: on a', '4: mountain']) await write(ada, text);
  const texts = ['1: Hello', '2: I am', '3: on a', '4: mountain'];
  await expectConversation(ada, ...texts);
  // One for each text written without the relay. “1: Hello” has arrived and shows none.
  await expect(ada.getByRole('main').last().getByRole('progressbar')).toHaveCount(3);
  await ada.getByRole('button', { name: 'Back' }).last().click();
  const waiting = (page: Page) =>
    page.getByRole('listitem').getByRole('img', { name: 'Waiting to be sent' });
  await expect(waiting(ada)).toBeVisible();
  await ada.close();

  await relay.comeBack();
  // The context keeps what the app has stored. The clock is shifted before the new page opens, so
  // the app starts on the later day: 24 * 2 = 48 hours for Ada, 96 for Ben.
  const comeBack = async (closed: Page, days: number) => {
    const phone = closed.context();
    await shiftClock(phone, 24 * days);
    const page = await phone.newPage();
    await page.goto('/');
    return page;
  };
  const adaAgain = await comeBack(ada, 2);
  await expect(adaAgain.getByRole('listitem').filter({ hasText: '4: mountain' })).toBeVisible();
  // Comes after the check for the list item, since a list that is still empty would have no mark
  // either. The chat is not open yet, so sending must not depend on that.
  await expect(waiting(adaAgain)).toHaveCount(0);
  await openChat(adaAgain, 'Ben');
  await expectConversation(adaAgain, ...texts);
  const benAgain = await comeBack(ben, 4);
  await openChat(benAgain, 'Ada');
  await expectConversation(benAgain, ...texts);
});
