/*
 * Checks when people get notices, where a tap on one leads and when the app asks for permission.
 * The first test pretends that a page is hidden, lets others write, reads the notices from the
 * service worker and taps them by an event made there. It goes from an open page to none at all,
 * as the worker has to act differently in these cases. The second test puts a recorder in the
 * place of the browser's question and counts how often it is called.
 */
import type { BrowserContext } from 'playwright';
import { expectConversation, follow, join, openChat, readInvitation, write } from './chatting.ts';
import { noticesOf, setVisibility, testWithNotices as test } from './notices.ts';
import { button, expect } from './people.ts';
import { signUp } from './signUp.ts';

/**
 * Taps a notice. The browser opens no page for it, since no finger has made the tap. Returns the address that the page
 * would have, if there would be one.
 */
async function tapNotice(context: BrowserContext, title: string): Promise<string> {
  const [worker] = context.serviceWorkers();
  if (!worker) throw new Error('There is no service worker');
  // The script runs in the worker as text, so the title is put in as a JSON string, which keeps
  // quotes in it harmless to the syntax. Only the first `resolve` counts: if the handler opens a
  // window, its address is the result, and otherwise the empty string once the handler's work is
  // done.
  return worker.evaluate(`new Promise(async (resolve) => {
    clients.openWindow = async (address) => resolve(address);
    const notices = await registration.getNotifications();
    const notification = notices.find((notice) => notice.title === ${JSON.stringify(title)});
    const tap = new NotificationEvent('notificationclick', { notification });
    tap.waitUntil = (work) => work.then(() => resolve(''));
    dispatchEvent(tap);
  })`);
}

test('while people do something else they hear once of each chat, and a tap leads there', async ({
  person,
}) => {
  const [ada, ben, cem] = await Promise.all([person(), person(), person()]);
  await ada.context().grantPermissions(['notifications']);
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben'), signUp(cem, 'Cem')]);
  const link = await readInvitation(ada);
  await follow(cem, link);
  await write(cem, '1: Hello');
  await join(ada, 'Cem');
  await expectConversation(ada, '1: Hello');
  await button(ada, 'Back').click();
  await follow(ben, link);
  await write(ben, '1: Hi');
  await join(ada, 'Ben');
  await expectConversation(ada, '1: Hi');

  const otherTab = await ada.context().newPage(); // which does not have the app
  await otherTab.goto('/');
  await expect(button(otherTab, 'Try again')).toBeVisible();
  // The question is left open on purpose, to see that a tap on a notice clears it away.
  await ada.getByRole('main').last().getByText('1: Hi').click({ button: 'right' });
  await ada.getByRole('menuitem', { name: 'Delete' }).click();
  const question = ada.getByText('Delete this message?');
  await expect(question).toBeVisible();
  await setVisibility(ada, 'hidden');
  for (const text of ['2: Are', '3: you', '4: there?']) await write(ben, text);
  // The tags have to appear in the notice as they were typed, not as bold text.
  await write(cem, '2: <b>Cake</b>');
  // Sorting makes the result independent of whose notice came first; the text that begins with 2
  // stands before both forms of Ben's.
  const texts = async () => (await noticesOf(ada)).map(([, text]) => text).sort();
  // Only those are counted that come within a second, which they may not on a busy machine.
  const fromBen = expect.stringMatching(/^(4: there\?|You have [23] new messages)$/);
  await expect.poll(texts).toEqual(['2: <b>Cake</b>', fromBen]);
  // The three are messages 2 to 4 from Ben. Hidden elements are included because the open question
  // may take the list out of the accessibility tree.
  const unread = ada.getByRole('img', { name: '3 unread', includeHidden: true });
  await expect(unread).toHaveCount(1);

  // Empty means that the worker asked for no new window: the app is still open and goes to the
  // chat itself.
  expect(await tapNotice(ada.context(), 'Cem')).toBe('');
  await setVisibility(ada, 'visible');
  await expect(question).toHaveCount(0); // it would lie above the chat
  await expectConversation(ada, '1: Hello', '2: <b>Cake</b>');
  // Ben's notice has to be gone as well, although only the chat with Cem was opened.
  await expect.poll(() => noticesOf(ada)).toEqual([]);
  await otherTab.close();

  await setVisibility(ada, 'hidden');
  await write(cem, '3: More cake');
  await expect.poll(() => noticesOf(ada)).toEqual([['Cem', '3: More cake']]);
  await tapNotice(ada.context(), 'Cem');
  await setVisibility(ada, 'visible');
  await expectConversation(ada, '1: Hello', '2: <b>Cake</b>', '3: More cake');
  await button(ada, 'Back').click(); // from the only page of this chat
  await expect(ada.getByRole('heading', { name: 'Chats' })).toBeVisible();

  await setVisibility(ada, 'hidden');
  await write(ben, '5: Hello?');
  await expect.poll(() => noticesOf(ada)).toEqual([['Ben', '5: Hello?']]);
  const context = ada.context();
  await ada.close();
  // With both earlier pages closed the worker finds no page of the app, for this new one is still
  // blank. So the tap yields an address, which is then opened here by hand.
  const back = await context.newPage();
  await back.goto(await tapNotice(context, 'Ben'));
  await expectConversation(back, '1: Hi', '2: Are', '3: you', '4: there?', '5: Hello?');
});

test('people are asked once, on their way back from the first chat they have written in', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben')]);
  await follow(ben, await readInvitation(ada));
  // The list is put on the global object so that later calls can read it. Each entry tells whether
  // the question came while a tap still counted as the user's action. The permission is returned
  // unchanged, as if nobody had decided. A reload would undo all this, so the page must stay
  // loaded.
  await ben.evaluate(() => {
    const asked: boolean[] = [];
    Object.assign(globalThis, { asked });
    Notification.requestPermission = async () => {
      asked.push(navigator.userActivation.isActive);
      return Notification.permission;
    };
  });
  const asked = () => ben.evaluate('asked');
  const chats = ben.getByRole('heading', { name: 'Chats' });
  await write(ben, '1: Hi');
  await expectConversation(ben, '1: Hi');
  expect(await asked()).toEqual([]);
  // Each round goes back once and writes again; the list must hold a single entry in the second
  // round, too.
  for (const text of ['2: Are you there?', '3: Hello?']) {
    await button(ben, 'Back').click();
    await expect(chats).toBeVisible();
    await expect.poll(asked).toEqual([true]);
    await openChat(ben, 'Ada');
    await write(ben, text);
  }
  await button(ben, 'Back').click();

  await button(ben, 'Settings').click();
  await button(ben, 'Notifications').click();
  const hearing = ben.getByRole('switch', { name: 'Get notifications' });
  // Without permission the switch has to stay off and explain why; the same tap works once
  // permission is granted.
  await hearing.click();
  await expect(ben.getByRole('alertdialog')).toContainText('allow notifications');
  await button(ben, 'OK').click();
  await expect(hearing).not.toBeChecked();
  await ben.context().grantPermissions(['notifications']);
  await hearing.click();
  await expect(hearing).toBeChecked();
  await hearing.click();
  await expect(hearing).not.toBeChecked();
});
