/*
 * Follows voice messages between two phones: recorded with a held finger, played with one tap,
 * kept when the app closes, and held back when a recording is interrupted. The tests read the
 * state from the buttons in the last `main`: a voice at rest offers “Play”, a playing one “Pause”.
 * Recording goes through real touch events, and the counter beside “slide up to cancel” tells when
 * enough has been said.
 */
import type { Page } from 'playwright';
import { expectConversation, join, meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { enterByLink } from './signUp.ts';
import { fingerOn, microphone, talk } from './talk.ts';

const button = (page: Page, name: string) =>
  page.getByRole('main').last().getByRole('button', { name, exact: true });
/**
 * Finds only voices at rest, as a playing one shows “Pause” instead. A count of these is therefore
 * also a check that nothing plays.
 */
const voicesIn = (page: Page) => button(page, 'Play');

test('a friend hears with one tap what somebody has said, though the app was killed meanwhile', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  // A handler that neither continues nor answers leaves the upload hanging, so the voice is still
  // unsent when the page closes. The route belongs to this page alone: the one opened later
  // uploads freely.
  await ada.route('**/upload', () => {});
  await talk(ada, 2);
  await expect(ada.getByText('00:02')).toBeVisible();
  await expect(ada.getByRole('main').last().getByRole('progressbar')).toBeVisible();
  await ada.close();

  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  await expect(ben.getByText('00:02')).toBeVisible();
  await voicesIn(ben).tap();
  await expect(button(ben, 'Pause')).toBeVisible();
  // “Play” returns when the two seconds are over.
  await expect(voicesIn(ben)).toBeVisible();

  await talk(ben, 1);
  await expect(voicesIn(back)).toHaveCount(2);
  // Ada's own voice comes first, so the last one is Ben's.
  await voicesIn(back).last().tap();
  await expect(button(back, 'Pause')).toBeVisible();
  await expect(voicesIn(back)).toHaveCount(2);
  await expect(voicesIn(ben)).toHaveCount(2);
});

test('a voice plays on when its chat is left, until somebody talks, in a hosted circle, too', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  // The servers are shared by all tests with people. The time in the names keeps these two apart
  // from others, as they find each other by name.
  const [adasName, bensName] = [`Ada ${Date.now()}`, `Ben ${Date.now()}`];
  await Promise.all([enterByLink(ada, adasName), enterByLink(ben, bensName)]);
  await ben.getByRole('button', { name: 'New message' }).click();
  await ben.getByRole('main').last().getByRole('button', { name: adasName }).click();
  await ben.getByRole('button', { name: 'Send a message' }).click();
  await ben.getByRole('button', { name: 'Continue' }).click();
  await write(ben, '1: Hello');
  await join(ada, bensName);
  // Nine seconds leave enough time to go out of the chat, come back and still find the voice
  // playing.
  await talk(ben, 9);
  await voicesIn(ada).tap();
  await expect(button(ada, 'Pause')).toBeVisible();
  await ada.getByRole('button', { name: 'Back' }).click();
  await openChat(ada, bensName);
  await expect(button(ada, 'Pause')).toBeVisible();
  await talk(ada, 1);
  // One is Ben's voice, which has stopped because Ada talked, the other is what she has just said.
  await expect(voicesIn(ada)).toHaveCount(2);
  await expect(ada.getByText('00:09')).toHaveCount(0); // it waits where it was
});

test('a voice that waits is still there after whatever people do, and goes once', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  const isReady = (page: Page) => page.getByText('Your voice message is ready to send');
  const waiting = (page: Page) => page.getByRole('button', { name: 'Your voice message is ready' });
  // `touchCancel` is what a page gets when the system takes the touch away. Unlike a lifted
  // finger, it must not send. The wait for the first second makes sure that there is something to
  // keep.
  const interrupt = await fingerOn(ada, microphone(ada));
  await expect(ada.getByText('slide up to cancel (1.')).toBeVisible();
  await interrupt('touchCancel');
  await expect(isReady(ada)).toBeVisible();

  await ada.getByRole('textbox', { name: 'Message' }).tap();
  await expect(isReady(ada)).toBeHidden();
  await write(ada, '2: Listen to this');
  // The second click must not send the voice, so it still has to be ready afterwards.
  await waiting(ada).dblclick(); // “Send” is in its place by now
  await expect(isReady(ada)).toBeVisible();
  await ada.getByText('1: Hello').tap();
  await expect(isReady(ada)).toBeHidden();
  await ada.getByRole('button', { name: 'Back' }).last().tap();
  await ada.getByRole('button', { name: 'New message' }).click();
  await ada.getByRole('button', { name: 'Note to self' }).click();
  await ada.getByRole('button', { name: 'Continue' }).click();
  // The waiting voice belongs to the chat with Ben. Elsewhere the microphone is free.
  await expect(microphone(ada)).toBeVisible();
  await ada.getByRole('button', { name: 'Back' }).last().tap();
  await openChat(ada, 'Ben');
  await expect(isReady(ada)).toBeVisible();
  await ada.close();

  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  await expect(isReady(back)).toBeVisible();
  // Two quick clicks may send only one voice. The reload before the count makes Ada's side show
  // what was stored, not what the page still had in memory.
  await button(back, 'Send').dblclick();
  await expect(voicesIn(ben)).toBeVisible();
  await back.reload();
  await openChat(back, 'Ben');
  await expect(microphone(back)).toBeVisible();
  for (const page of [ben, back]) await expect(voicesIn(page)).toHaveCount(1);
});

test('what was said waits when something takes the finger or the microphone, and a refusal says what to do', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  const phone = await ada.context().newCDPSession(ada);
  // The permission below is set for one browser context, and this is how to learn its id. Without
  // it, the change would not reach Ada's phone alone.
  const { targetInfo } = await phone.send('Target.getTargetInfo');

  const isReady = ada.getByText('Your voice message is ready to send');
  await microphone(ada).tap();
  const interrupt = await fingerOn(ada, button(ada, 'Record a voice message').last());
  await expect(ada.getByText('slide up to cancel (1.')).toBeVisible();
  await interrupt('touchCancel');
  await expect(isReady).toBeVisible();
  await button(ada, 'Delete').tap();
  await expect(isReady).toBeHidden();

  const leave = await fingerOn(ada, microphone(ada));
  await expect(ada.getByText('slide up to cancel (2.')).toBeVisible();
  // Takes the microphone away while the finger is still down, so the recording ends without a
  // lift.
  await phone.send('Browser.setPermission', {
    permission: { name: 'microphone' },
    setting: 'denied',
    origin: new URL(ada.url()).origin,
    browserContextId: targetInfo.browserContextId,
  });
  await expect(isReady).toBeVisible();
  // Lifting the finger now comes too late to send anything: no voice may appear until “Send” is
  // tapped.
  await leave();
  await expect(voicesIn(ada)).toHaveCount(0);
  await button(ada, 'Send').tap();
  await expect(voicesIn(ben)).toBeVisible();

  // Rejects as browsers do when somebody refuses the microphone, so the app has to explain it
  // without any real prompt.
  await ada.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('Refused', 'NotAllowedError'));
  });
  const leaveAgain = await fingerOn(ada, microphone(ada));
  await expect(ada.getByText('Allow microphone access in your settings')).toBeVisible();
  await leaveAgain();
  await write(ada, '2: So I write');
  await expectConversation(ben, '1: Hello', '2: So I write');
});
