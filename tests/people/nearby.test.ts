/*
 * Three tests cover the circle of people nearby, whose messages pass through a hub in place of
 * Bluetooth. The first one takes both phones off the network and interrupts the hub, the second
 * looks for buttons that make no sense there, and the third removes the hub from the app's
 * settings. `comeNear` signs people up for that circle, and `conversation` finds the chat on top.
 */
import type { BrowserContext, Locator, Page } from 'playwright';
import { expectConversation, openChat, write } from './chatting.ts';
import { leaveNetwork } from './leaveNetwork.ts';
import { expect, tap, test } from './people.ts';
import { createAccount, joinRelay, signUp } from './signUp.ts';

test('two people on a train write to each other without a network', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  // This comes before signing up, so the accounts too are made without a network.
  const [adasRadio, bensRadio] = await Promise.all([leaveNetwork(ada), leaveNetwork(ben)]);
  await Promise.all([comeNear(ada, 'Ada'), comeNear(ben, 'Ben')]);

  await openChat(ada, 'Global');
  await expect(conversation(ada).getByText(/^Everyone near you/)).toBeVisible();
  await write(ada, '1: Who else is stuck here?');
  await openChat(ben, 'Ada: 1: Who else');
  await ben.getByRole('button', { name: 'Ada', exact: true }).click();
  await ben.getByRole('button', { name: 'Send a message' }).click();
  await write(ben, '2: I am, in coach 5');
  await tap(ada, 'Back');
  await openChat(ada, 'Ben');
  await write(ada, '3: Coach 7');
  await expectConversation(ben, '2: I am, in coach 5', '3: Coach 7');

  // Ada's connections close and new ones are refused, so Ben's message has to wait, which its
  // progress bar shows.
  adasRadio.turnOff();
  await expect(ada.getByText('Not connected').last()).toBeVisible();
  await write(ben, '4: Coffee?');
  await expect(conversation(ben).getByRole('progressbar')).toBeVisible();
  // This merely permits connections again; the app has to open one by itself and then deliver what
  // waited.
  adasRadio.turnOn();
  const texts = ['2: I am, in coach 5', '3: Coach 7', '4: Coffee?'];
  await expectConversation(ada, ...texts);
  await expect(conversation(ben).getByRole('progressbar')).toBeHidden();

  await ada.reload();
  await openChat(ada, 'Ben');
  await expectConversation(ada, ...texts);
  await expect(conversation(ben).getByText(/^Ada has started the app again/)).toBeVisible();

  // Now both are away at once. Each page must first show it, or the check for its disappearance
  // could pass before anything happened.
  for (const radio of [adasRadio, bensRadio]) radio.turnOff();
  for (const page of [ada, ben]) await expect(page.getByText('Not connected').last()).toBeVisible();
  for (const radio of [adasRadio, bensRadio]) radio.turnOn();
  for (const page of [ada, ben]) await expect(page.getByText('Not connected').last()).toBeHidden();
  await write(ada, '5: With milk');
  await expectConversation(ben, ...texts, '5: With milk');
});

/** Relays take all of it, and nobody nearby does. */
const notForThem = [
  /^npub1/,
  /^(Invite friends|New message|Update profile|Edit photo|Bio)$/,
  /^(Relay|File servers|Notify others)$/,
  /^(Attach|Record a voice message|Voice call|Video call|Reply)$/,
];

test('what nobody nearby could take is not offered', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await Promise.all([comeNear(ada, 'Ada'), comeNear(ben, 'Ben')]);
  await openChat(ben, 'Global');
  await write(ben, '1: Hello');

  // The expected element comes first, because a count of 0 also holds on a screen that has not
  // been drawn. Names are sought as text and as buttons, since a button with an icon may have a
  // name without visible text.
  const look = async (expected: Locator) => {
    await expect(expected).toBeVisible();
    for (const name of notForThem) {
      await expect(ada.getByText(name)).toHaveCount(0);
      await expect(ada.getByRole('button', { name })).toHaveCount(0);
    }
  };

  await look(ada.getByText('1: Hello'));
  await openChat(ada, 'Global');
  await look(ada.getByRole('textbox', { name: 'Message' }));
  // A right click opens the menu of the message, where "Reply" must be missing.
  await conversation(ada).getByText('1: Hello').click({ button: 'right' });
  await look(ada.getByRole('menuitem', { name: 'Report' }));
  await ada.keyboard.press('Escape');
  await tap(ada, 'Ben');
  await look(ada.getByText('Private name'));
  await tap(ada, 'Back', 'Back', 'Settings');
  await look(ada.getByText('Circles', { exact: true }));
  await tap(ada, 'Circle settings');
  await look(ada.getByRole('heading', { name: 'Circle settings' }));
  await tap(ada, 'Back');
  await tap(ada, 'Notifications');
  await look(ada.getByText('Get notifications'));
  await tap(ada, 'Back');
  await tap(ada, 'Ada');
  await look(ada.getByText('Name', { exact: true }));
});

test('without a radio nobody hears of Bluetooth, and what was written can be read', async ({
  person,
}) => {
  const ada = await person(async () => {}); // what it loads after the reload has to come through here
  await comeNear(ada, 'Ada');
  // Ada needed the hub to join. The change applies to scripts loaded from now on, hence the
  // reload.
  await loseRadio(ada.context());
  await ada.reload();
  await openChat(ada, 'Global');
  await expect(conversation(ada).getByText(/^Everyone near you/)).toBeVisible();
  await expect(ada.getByText('This device can’t use Bluetooth')).toBeVisible();
  await expect(ada.getByRole('textbox', { name: 'Message' })).toHaveCount(0);

  // Ben never has a hub, so his account and the attempt to join are separate steps, and the second
  // one ends with an explanation.
  const ben = await person(loseRadio);
  await createAccount(ben, 'Ben');
  await joinRelay(ben, 'meshchat');
  await expect(ben.getByText(/^This device can’t reach people over Bluetooth/)).toBeVisible();
  await ben.getByRole('button', { name: 'What is a relay?' }).click();
  await expect(ben.getByRole('heading', { name: 'What is a circle?' })).toBeVisible();
  await expect(ben.getByText(/Bluetooth/)).toHaveCount(0);
});

const conversation = (page: Page) => page.getByRole('main').last();

const comeNear = (page: Page, name: string) => signUp(page, name, { relay: 'meshchat' });

/** Has the app start as if its operator had named no hub. */
async function loseRadio(phone: BrowserContext): Promise<void> {
  await phone.route(/\.js$/, async (route) => {
    const response = await route.fetch();
    // The quotes may have a backslash before them, as in JSON inside a string, so both
    // "meshHubUrl":"x", and its escaped form are cut. The comma goes too, which keeps the rest
    // valid. A script without the setting passes unchanged.
    const body = (await response.text()).replace(/\\?"meshHubUrl\\?":\\?"[^"]*",/, '');
    // Status and headers are those of the real response; the body replaces its text.
    await route.fulfill({ response, body });
  });
}
