/*
 * Walks three browser pages through one story: two people chat, one of them closes the app and
 * catches up, then all three share a group. The texts carry their position as a number, and a
 * check names the whole conversation so far, so a missing, doubled or misplaced text shows. Each
 * part builds on the chats that the part before has left.
 */
import {
  expectConversation,
  follow,
  join,
  openChat,
  readInvitation,
  startGroup,
  write,
} from './chatting.ts';
import { test } from './people.ts';
import { signUp } from './signUp.ts';

test('whoever was away finds everything, in order and once; then there are three', async ({
  person,
}) => {
  const [ada, ben, cem] = await Promise.all([person(), person(), person()]);
  await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben'), signUp(cem, 'Cem')]);
  const link = await readInvitation(ada);
  await follow(ben, link);
  await write(ben, '1: Hello Ada');
  await join(ada, 'Ben');
  await expectConversation(ada, '1: Hello Ada');
  await write(ada, '2: Hello Ben');
  await expectConversation(ben, '1: Hello Ada', '2: Hello Ben');

  // Only the page closes. Its browser context keeps the storage, so the new page below is still
  // Ada, without another sign-up.
  await ada.close();
  const whileAway = ['3: Are you there?', '4: I bake a cake', '5: It is done'];
  for (const text of whileAway) await write(ben, text);
  await follow(cem, link);
  await write(cem, '1: Is there cake?');
  const back = await ada.context().newPage();
  await back.goto('/');
  await openChat(back, 'Ben');
  await expectConversation(back, '1: Hello Ada', '2: Hello Ben', ...whileAway);
  await write(back, '6: On my way');
  await expectConversation(ben, '1: Hello Ada', '2: Hello Ben', ...whileAway, '6: On my way');
  await back.getByRole('button', { name: 'Back' }).click();

  await join(back, 'Cem');
  await expectConversation(back, '1: Is there cake?');
  await back.getByRole('button', { name: 'Back' }).click();
  await startGroup(back, 'Picnic', ['Ben', 'Cem']);
  const inGroup = ['1: For everybody'];
  await write(back, '1: For everybody');
  // The list grows by turns: Ben is checked against one text, Cem against two. Each waits until
  // `back` shows the text before, which fixes the order.
  for (const [page, text] of [
    [ben, '2: Thank you'],
    [cem, '3: Delicious'],
  ] as const) {
    await page.getByRole('button', { name: 'Back' }).click();
    await join(page, 'Picnic');
    await expectConversation(page, ...inGroup);
    await write(page, text);
    inGroup.push(text);
    await expectConversation(back, ...inGroup);
  }
  for (const page of [ben, cem]) await expectConversation(page, ...inGroup);
});
