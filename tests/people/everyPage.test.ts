/*
 * Walks through the app's pages, menus and dialogs along fixed paths and checks each stop for
 * texts that bypass the translations and for accessibility faults in the light and the dark theme.
 * A Visitor wraps one page: its methods tap their way to a place and then call look(), which does
 * the checking. Faults are gathered as strings while the walk goes on, and each test compares them
 * with an empty list at its end. A text that doesn't appear or a button that can't be tapped stops
 * the test at once. The steps depend on their order, since each starts on the page where the one
 * before ended.
 */
import axe, { type AxeResults } from 'axe-core';
import type { Page } from 'playwright';
import { inject } from 'vitest';
import { accessibilityFaults } from '../support/accessibilityFaults.ts';
import { meet, startGroup, write } from './chatting.ts';
import { chooseLook } from './chooseLook.ts';
import { isStill } from './isStill.ts';
import { expect, test } from './people.ts';
import { createAccount, enterByLink, joinRelay, signUp } from './signUp.ts';
import { speakMadeUp, wordsWithoutSign } from './speakMadeUp.ts';

/** An open menu lies outside of the page's regions. */
const OPTIONS = { rules: { region: { enabled: false } } };

/** Texts that people have written, and names. All others must come from the languages. */
const NOT_THE_APPS =
  /^(Ada|Ben|Gia|Hal|Ivo|Choir|(<b>)?Band(<\/b>)?|Deutsch|English|family|varlo|damus|Ruvo|Sovna|GitHub|CLOUD|hunter2)$|^(Hello|A long story)|npub|nsec|:\/\//i;

/** Goes through the app and collects what keeps people from using it, in both themes. */
class Visitor {
  /**
   * Grows with each look() and is never emptied, so one comparison at the end of a test covers the
   * whole walk. Where several people are visited, their lists have to be joined.
   */
  readonly faults: string[] = [];

  constructor(readonly page: Page) {}

  /** Checks the page as soon as this text is there. */
  async look(expected: string | RegExp): Promise<void> {
    const { page } = this;
    // Stays in force when the color scheme is changed below, as emulateMedia leaves alone what it
    // isn't given.
    await page.emulateMedia({ reducedMotion: 'reduce' });
    // Pages can lie on top of each other, so the same text may be there more than once. Hidden
    // ones are left out, and the last of the others counts.
    await expect(page.getByText(expected).filter({ visible: true }).last()).toBeVisible();
    // The function is sent to the browser as source text, so it can't use anything from this
    // module.
    const words = await page.evaluate(wordsWithoutSign);
    // Names must match from start to end, while 'Hello' and 'A long story' need only begin the
    // text. So “Ben” and “Hello Ada” are left out, but “Ben is typing” would be reported.
    const inCode = words.filter((text) => !NOT_THE_APPS.test(text));
    this.faults.push(...inCode.map((text) => `${expected}: “${text}” stands in the code`));
    // Puts axe into the page as a global. This is repeated at each look, because loading a page
    // anew throws it away.
    await page.evaluate(axe.source);
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme });
      // The switch of themes may take a moment. Colors halfway between the two would give
      // contrasts that belong to neither.
      await page.waitForFunction(isStill);
      // Passed as a string, because `axe` here must be the global in the page and not the import
      // of this module. The result is awaited in the page. After the loop the page stays dark
      // until the next look.
      const results: AxeResults = await page.evaluate(`axe.run(${JSON.stringify(OPTIONS)})`);
      const faults = accessibilityFaults(results);
      this.faults.push(...faults.map((fault) => `${expected}, ${colorScheme}: ${fault}`));
    }
  }

  /** Taps buttons. Of several with one name it is the one on top. */
  async tap(...names: (string | RegExp)[]): Promise<void> {
    // One after the other, as a later button may appear only through an earlier tap. A string must
    // be the button's whole name; a regular expression may match a part, which suits names that
    // also contain a value, such as /^Theme/.
    for (const name of names)
      await this.page.getByRole('button', { name, exact: true }).last().click();
  }

  async open(name: string | RegExp, expected: string | RegExp): Promise<void> {
    await this.tap(name);
    await this.look(expected);
  }

  /**
   * The right click goes to the last element with this text, so the same words can open the menu
   * of a message or of a chat, depending on the page.
   */
  async openMenu(of: string, expected: string): Promise<void> {
    await this.page.getByText(of).last().click({ button: 'right' });
    await this.look(expected);
  }

  /**
   * Unlike in tap(), a part of the item's name is enough. If two items matched, the click would
   * fail.
   */
  async choose(name: string, expected: string | RegExp): Promise<void> {
    await this.page.getByRole('menuitem', { name }).click();
    await this.look(expected);
  }

  /** Closes a menu, a sheet or a dialog. */
  async leave(): Promise<void> {
    await this.page.keyboard.press('Escape');
    // Waits until nothing is left of any overlay, or the next tap could meet one that is still
    // closing.
    await expect(this.page.locator('[data-base-ui-portal]')).toHaveCount(0);
  }
}

test('everybody can use the pages on the way in', async ({ person }) => {
  const visitor = new Visitor(await person(speakMadeUp));
  const { page } = visitor;
  await visitor.look('Welcome to Sovna');
  await visitor.open('I have an account', 'Enter your private key');
  // Three wrong entries, each with an answer of its own. fill() replaces what was there, so the
  // field needn't be emptied in between.
  for (const [key, answer] of [
    ['hunter2', 'Passwords don’t work here'],
    ['nsec1vl029mgpspedva04g90vltkh6fvh240', 'Copy the whole key'],
    ['npub1sn0wdenkukak0d9dfczzeacvhkrgz92ak56egt7vdgzn8pv2wfqqhrjdv9', 'your public key'],
  ] as const) {
    await page.getByRole('textbox').fill(key);
    // The answer is expected when the field loses the cursor, without a tap on 'Log in'.
    await page.getByRole('textbox').blur();
    await visitor.look(answer);
  }
  await visitor.open('Learn more', 'What is Nostr?');
  // Twice: from the explanation to the login, and from there to the first page, where 'Create an
  // account' is.
  await visitor.tap('Back', 'Back');
  await visitor.open('Create an account', 'What’s your name?');
  await visitor.open('Choose a photo', 'Camera');
  await visitor.leave();
  await visitor.tap('Back');
  await createAccount(page, 'Ada');
  await visitor.look('Join a circle');
  await visitor.tap(/^I have an invitation/);
  await visitor.open('Continue', 'Paste an invitation link');
  // 'Continue' leads on from either choice, so the choice has to be tapped first.
  await visitor.tap('Back', /^Start without an invitation/);
  await visitor.open('Continue', 'Public relays');
  await visitor.open('What is a relay?', 'What is a circle?');
  expect(visitor.faults).toEqual([]);
});

test('everybody can use the chats', async ({ person }) => {
  const [ada, ben] = await Promise.all([person(speakMadeUp), person(speakMadeUp)]);
  const visitor = new Visitor(ada);
  await meet(ada, ben, 'Hello Ada');
  // 400 times 14 characters, 5600 in all, are long enough for the chat to offer 'Read more'. The
  // text begins with words that NOT_THE_APPS lets through.
  await write(ben, 'A long story. '.repeat(400));
  await visitor.look('Read more');
  // Ben gets his own visitor, since the incoming call is on his screen. His faults are added to
  // Ada's at the end.
  const called = new Visitor(ben);
  await visitor.open('Video call', 'Ringing…');
  await called.look('Incoming video call');
  // Going back leaves the page of the call, but the call goes on: a button ending in 'Ringing…'
  // leads back to it, and there it can be canceled.
  await visitor.tap('Back');
  await visitor.look('Ringing…');
  await visitor.tap(/Ringing…$/, 'Cancel');
  await visitor.look('Canceled');
  await write(ada, 'Hello Ben');
  // The long text opens with a date and time, of which something like '05-17 09:' is enough to
  // match.
  await visitor.open('Read more', /\d\d-\d\d \d\d:/);
  await visitor.tap('Back');
  await visitor.open('Learn more', 'What protects you');
  await visitor.tap('Back');
  await visitor.openMenu('Hello Ada', 'Report');
  await visitor.choose('Reply', 'Hello Ada');
  await visitor.tap('Cancel');
  // Opened again, because choosing 'Reply' has closed the menu.
  await visitor.openMenu('Hello Ada', 'Report');
  await visitor.choose('Report', 'Spam');
  await visitor.tap('Cancel');
  await visitor.openMenu('Hello Ben', 'Delete');
  await visitor.choose('Delete', 'Delete this message?');
  await visitor.leave();

  await visitor.open('Ben', 'Private name');
  await visitor.open('Update profile', 'latest name and photo');
  await visitor.tap('Cancel');
  await visitor.open(/^Private name/, 'Save');
  await visitor.tap('Back');
  await visitor.open('Block', 'They won’t be told');
  await visitor.tap('Cancel', 'Back', 'Back');

  await visitor.look('Hello Ben');
  // The same words as before, but after two steps back they stand in the list of chats. So this is
  // the menu of the chat, with 'Archive', and not that of the message.
  await visitor.openMenu('Hello Ben', 'Archive');
  await visitor.choose('Delete', 'Delete for me');
  await visitor.leave();
  await visitor.openMenu('Hello Ben', 'Archive');
  await visitor.choose('Archive', 'Archived chats');
  await visitor.open('Archived chats', 'Hello Ben');
  await visitor.tap('Back');

  await visitor.open('New message', 'Note to self');
  await visitor.open('Note to self', 'A chat with yourself');
  await visitor.tap('Cancel');
  await visitor.open('New group', 'Ben');
  await visitor.tap(/^Ben/);
  // Only Ben was chosen, but Ada counts as a member as well.
  await visitor.open('Next', 'Members (2)');
  expect([...visitor.faults, ...called.faults]).toEqual([]);
});

const inBothLooks = test.for(['material', 'ios']);
inBothLooks('everybody can use the settings and invitations (%s)', async (look, { person }) => {
  const visitor = new Visitor(await person(speakMadeUp));
  const { page } = visitor;
  // Comes before signing up, so that the whole walk is seen in this look.
  await chooseLook(page, look);
  await signUp(page, 'Ada');
  await visitor.look('Your chats appear here');
  await visitor.open('Add friends', 'Scan QR code');
  await visitor.tap('Back');
  await visitor.open('Invite friends with a link', 'Reset invitation');
  await visitor.open('Link', 'Copy link');
  await visitor.tap('Cancel');
  await visitor.open('Color', 'Ada');
  await visitor.tap('Close');
  await visitor.open('Reset invitation', 'Reset the invitation?');
  await visitor.tap('Cancel');
  // A radio button has a role of its own, so the visitor's tap() wouldn't find it.
  await page.getByRole('radio', { name: 'Scan' }).check();
  await visitor.look('Point your camera at a QR code');
  await visitor.tap('Back');

  await visitor.open('Settings', 'Join a circle');
  await visitor.open('Circle settings', 'Relay');
  await visitor.open('File servers', 'Automatic');
  await visitor.tap('Back', 'Back');
  await visitor.open('Preferences', 'Theme');
  await visitor.open(/^Theme/, 'Dark');
  await visitor.tap('Back');
  await visitor.open(/^Text size/, 'How can I set the text size?');
  await visitor.tap('Back', 'Back');
  await visitor.open('Advanced settings', 'Message details');
  await visitor.tap('Back');
  await visitor.open('Notifications', 'Get notifications');
  await visitor.tap('Back');
  await visitor.open('About Sovna', 'Version');
  await visitor.tap('Back');
  await visitor.open(/npub1/, 'Keys');
  await visitor.open(/^Name/, 'Save');
  await visitor.tap('Back');
  await visitor.open('Keys', 'This key is your account');
  await visitor.open('Show private key', /^nsec1/);
  await visitor.tap('Back');
  await visitor.open('Edit photo', 'Camera');
  await visitor.leave();
  await visitor.tap('Back');
  await visitor.open('Update profile', 'latest name and photo');
  await visitor.tap('Cancel');
  // Has to be granted before 'Copy key' writes to the clipboard.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await visitor.open('Log out', 'Copy key');
  await visitor.open('Copy key', 'Copied');
  await visitor.tap('Cancel');
  // Ends at the question. Nobody confirms it, so the account stays.
  await visitor.open('Delete account', 'Delete your account?');
  expect(visitor.faults).toEqual([]);
});

test('everybody can use the pages around circles', async ({ person }) => {
  const [old, young] = await Promise.all([person(speakMadeUp), person(speakMadeUp)]);
  const before = new Visitor(old);
  await old.goto(`/sovna/invite?${inject('invitation')}`);
  await before.look('Create an account');
  await createAccount(old, 'Ada');
  await before.look('Join circle');
  await before.tap('Join circle');
  await before.look('Your chats appear here');
  await before.tap('Settings', /npub1/, 'Keys', 'Show private key');
  // The key is read from the screen to log in as the same person in another browser context
  // further down.
  const key = await old.getByText(/^nsec1/).textContent();
  // A page in the same context shares its storage with the first one, as a second tab does.
  // `young` has a context of its own and so isn't told about another tab.
  const second = new Visitor(await old.context().newPage());
  await second.page.goto('/');
  await second.look('Sovna is open in another tab');

  const after = new Visitor(young);
  await after.tap('I have an account');
  await young.getByRole('textbox').fill(key ?? '');
  await after.open('Log in', /Found \d/);
  // Turns down the circles that were found and joins a relay instead, which leads to the notice
  // about chats that stay behind.
  await after.tap('Not now');
  await joinRelay(young);
  await after.look('Your chats don’t come along');
  expect([before, second, after].flatMap(({ faults }) => faults)).toEqual([]);
});

test('everybody can use the pages of a circle, until its administrator ends it', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(speakMadeUp), person(speakMadeUp)]);
  // Installed before the first page loads, so that the app's timers run on this clock and can be
  // moved on later.
  await ben.clock.install();
  // One after the other: Ada is in the circle before Ben opens the link. She is the one who
  // renames it, removes him and ends it.
  for (const [page, name] of [
    [ada, 'Ada'],
    [ben, 'Ben'],
  ] as const) {
    await page.goto(`/sovna/invite?${inject('invitationToEnd')}`);
    await createAccount(page, name);
    await page.getByRole('button', { name: 'Join circle' }).click();
    await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
  }
  const visitor = new Visitor(ada);
  await visitor.tap('Settings');
  await visitor.open('Circle settings', 'Ben');
  await visitor.open(/^Rename circle/, 'Circle name');
  // A name with markup must be shown as it was typed. If it were taken for HTML, the button below
  // would be called 'Rename circle: Band'.
  await ada.getByLabel('Circle name').fill('<b>Band</b>');
  await visitor.tap('Save');
  await expect(ada.getByRole('button', { name: 'Rename circle: <b>Band</b>' })).toBeVisible();
  await visitor.open('Storage', 'Delete all files');
  await visitor.open('Delete all files', 'Delete all files?');
  await visitor.tap('Cancel');
  await visitor.open('Remove', 'Remove this member?');
  // The button in the dialog has the same name as the one that opened it, and tap() takes the
  // last.
  await visitor.tap('Remove');
  await visitor.look('Members (1/50)');
  const loss = ben.getByRole('alertdialog', { name: 'Removed from a circle' });
  // Each round moves Ben's clock on by one minute and then gives the app a second of real time. If
  // the dialog isn't there yet, another round follows.
  await expect(async () => {
    await ben.clock.fastForward('01:00'); // until then the circle's service may be wrong
    await expect(loss).toBeVisible({ timeout: 1000 });
  }).toPass();
  await loss.getByRole('button', { name: 'Delete chats' }).click();
  await expect(ben.getByText('Join your first circle').last()).toBeVisible();

  // Without a network the circle can't be reached, so the attempt fails first and then the app
  // offers to delete it from this device alone. That is why up to 30 seconds are allowed.
  await ada.context().setOffline(true);
  await visitor.open('More', 'Delete circle');
  await visitor.open('Delete circle', 'Delete this circle?');
  await visitor.tap('Delete circle');
  await expect(ada.getByText('from this device only')).toBeVisible({ timeout: 30_000 });
  // Works offline too, as axe is handed over by evaluate() and not loaded from a server.
  await visitor.look('isn’t answering');
  await visitor.tap('Cancel');
  await ada.context().setOffline(false);
  // The second 'Delete circle' is the one in the dialog. This time the network is back, and the
  // deletion goes through.
  await visitor.tap('More', 'Delete circle', 'Delete circle');
  await visitor.look('Join your first circle');
  expect(visitor.faults).toEqual([]);
});

test('everybody can use the pages of a group', async ({ person }) => {
  const names = ['Gia', 'Hal', 'Ivo'];
  const pages = await Promise.all(names.map(() => person(speakMadeUp)));
  const link = `/sovna/invite?${inject('invitationToGroup')}`;
  // All three have to be in the circle before Gia can choose the other two for the group.
  await Promise.all(pages.map((page, i) => enterByLink(page, names[i] ?? '', link)));
  const [gia] = pages as [Page];
  await startGroup(gia, 'Choir', ['Hal', 'Ivo']);
  const visitor = new Visitor(gia);
  await visitor.look('Only its members can read it');
  // Gia and the two she has chosen.
  await visitor.open(/Choir/, '3 Members');
  await visitor.open(/^Group name/, 'Save');
  await visitor.tap('Back');
  await visitor.open('Add members', 'Add members');
  await visitor.tap('Back');
  await visitor.open('Hal', 'Remove from group');
  await visitor.open('Remove from group', 'Hal can no longer read');
  await visitor.tap('Cancel');
  await visitor.open('Delete group', 'Delete this group?');
  await visitor.tap('Delete group');
  await visitor.look('Your chats appear here');
  expect(visitor.faults).toEqual([]);
});
