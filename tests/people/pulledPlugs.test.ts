/*
 * Disturbs the relay, a page, the network, the storage or a clock while Ada and Ben write to each
 * other, and expects that no text gets lost or changes its place. Each test lets the two meet
 * anew, spoils one thing midway and goes on writing. Then `expectConversation` compares the whole
 * chat, or the test looks for the one text that was on its way.
 */
import { MoodyRelay } from '../support/MoodyRelay.ts';
import {
  expectConversation,
  follow,
  join,
  meet,
  openChat,
  readInvitation,
  write,
} from './chatting.ts';
import { expect, test } from './people.ts';
import { shiftClock } from './shiftClock.ts';
import { signUp } from './signUp.ts';
import { startRelay } from './startRelay.ts';

test('nothing is lost when the relay dies while sending, or the browser while receiving', async ({
  person,
}) => {
  const relay = await startRelay();
  const [ada, ben] = await Promise.all([person(), person()]);
  const circle = { relay: relay.url };
  await Promise.all([signUp(ada, 'Ada', circle), signUp(ben, 'Ben', circle)]);
  await follow(ben, await readInvitation(ada));
  await join(ada, 'Ben');

  const texts = ['1: The relay', '2: dies', '3: and comes', '4: back'];
  await write(ada, '1: The relay');
  await write(ada, '2: dies');
  await relay.goAway();
  // Waits until the app has noticed, so that the third text is written without a relay. The fourth
  // doesn't wait for the connection to return.
  await expect(ada.getByRole('banner').last()).toContainText(/Connecting…|Not connected/);
  await write(ada, '3: and comes');
  await relay.comeBack();
  await write(ada, '4: back');
  await expectConversation(ben, ...texts);

  for (let i = 5; i < 20; i++) {
    texts.push(`${i}: Quick`);
    await write(ada, `${i}: Quick`);
    // Not awaited, so Ada keeps writing while Ben's page goes down somewhere between the texts.
    if (i === 10) void ben.close();
  }
  // A new page in the same context has the storage of the closed one, so it has to go on from what
  // was kept there.
  const back = await ben.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ada');
  await expectConversation(back, ...texts);
  await expectConversation(ada, ...texts);
});

test('a phone that changes networks without a word sends what people write, and reads on after a tap', async ({
  person,
}) => {
  const { url } = await startRelay();
  const relay = await MoodyRelay.start(url);
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello', relay.url);
  relay.loseConnections();
  await write(ben, '2: I am on the train');
  // Each round taps and then looks for a second, for up to 20 seconds in all, as a single tap may
  // come too early.
  await expect(async () => {
    await ada.getByText('1: Hello').last().click();
    await expect(ada.getByText('2: I am on the train').last()).toBeVisible({ timeout: 1000 });
  }).toPass({ timeout: 20_000 });
  await expect(ben.getByRole('main').last().getByRole('progressbar')).toHaveCount(0);
});

test('people hear that their device is full, and find what came meanwhile once there is space', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, '1: Hello');
  await expectConversation(ada, '1: Hello');
  const session = await ada.context().newCDPSession(ada);
  const { origin } = new URL(ada.url());
  const takeNote = async () => {
    await expect(ada.getByRole('alertdialog')).toContainText('no space left');
    await ada.getByRole('button', { name: 'OK' }).click();
  };

  // One byte leaves no room for anything more. The warning has to come twice, for the message and
  // again after the reload.
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await write(ben, '2: Are you there?');
  await takeNote();
  await ada.reload();
  await takeNote();
  await openChat(ada, 'Ben');
  await write(ben, '3: I have news');
  await write(ada, '4: My phone is full');
  // The text stays in the field for another try, and one more tap on Send delivers it below.
  await expect(ada.getByRole('textbox', { name: 'Message' })).toHaveValue('4: My phone is full');

  // Without a size this lifts the limit again.
  await session.send('Storage.overrideQuotaForOrigin', { origin });
  const texts = ['1: Hello', '2: Are you there?', '3: I have news'];
  await expectConversation(ada, ...texts);
  await ada.getByRole('button', { name: 'Send', exact: true }).click();
  await expectConversation(ben, ...texts, '4: My phone is full');
});

const clocks = 'a conversation keeps its order when one clock is %i hours ahead';
test.for([1, -1])(clocks, async (hours, { person }) => {
  // Other relays refuse what an hour separates from them, and the app says so.
  const { url } = await startRelay({
    mostAhead: Number.POSITIVE_INFINITY,
    authentication: 'never',
  });
  // Only Ada's clock is moved; with -1 it is behind.
  const [ada, ben] = await Promise.all([person((phone) => shiftClock(phone, hours)), person()]);
  await meet(ada, ben, '1: What time is it?', url);
  const texts = ['1: What time is it?'];
  await expectConversation(ada, ...texts);
  for (const [writer, reader, text] of [
    [ada, ben, '2: Noon'],
    [ben, ada, '3: Really?'],
  ] as const) {
    await write(writer, text);
    texts.push(text);
    await expectConversation(reader, ...texts);
  }
  // The order has to hold on a freshly loaded page too, while another text comes in.
  await ada.reload();
  await write(ben, '4: Look at the sun');
  await openChat(ada, 'Ben');
  await expectConversation(ada, ...texts, '4: Look at the sun');
});
