/*
 * Tries the ways in which two people find each other: a copied or shared link, a code before the
 * camera, a hosted circle, a bare key and a group. In most tests one person gets hold of the
 * other's invitation, starts a chat from the page that it leads to and writes, and the other one
 * joins and reads. The helpers at the end expect their page to be open already: startChat that of
 * the other person, copyLink the one with the code.
 */
import type { Page } from 'playwright';
import { inject } from 'vitest';
import { qrCode } from '../support/qrCode.ts';
import {
  chooseMembers,
  expectConversation,
  follow,
  join,
  openChat,
  readInvitation,
  readKey,
  write,
} from './chatting.ts';
import { holdBeforeCamera } from './holdBeforeCamera.ts';
import { button, expect, tap, test } from './people.ts';
import { enterByLink, signUp } from './signUp.ts';

test('a copied link leads two people into a chat', async ({ person }) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ann, 'Ann', { photo: await qrCode('Ann') }), signUp(bob, 'Bob')]);
  await button(bob, 'Invite friends with a link').dblclick(); // on a slow phone many people do
  const link = await copyLink(bob);
  // Going back once has to be enough: had the double click opened the page twice, a second one
  // would still cover the chats.
  await button(bob, 'Back').click();
  await expect(bob.getByRole('heading', { name: 'Chats' })).toBeVisible();

  await button(ann, 'Add friends').click();
  const field = ann.getByRole('textbox');
  // A 0 in front makes the key one character too long, while the rest of the link stays right. The
  // field must explain the refusal and then take the correct link.
  await field.fill(link.replace('pubkey=', 'pubkey=0'));
  await button(ann, 'Next').click();
  await expect(field).toHaveAccessibleDescription(/^This invitation doesn’t work/);
  await field.fill(link);
  await button(ann, 'Next').click();
  await startChat(ann);
  await write(ann, '1: Hello Bob');

  // The server with the picture would learn that Bob has seen the invitation.
  const annsPicture = bob.locator('img[src^="blob:"]');
  await expect(bob.getByRole('listitem').filter({ hasText: 'Ann' })).toBeVisible();
  await openChat(bob, 'Ann');
  // Checked with the chat open but before joining, when a picture that loads by itself would show.
  await expect(annsPicture).toHaveCount(0);
  // Waiting starts before the click, so the first fetch after it is caught. Its missing referer
  // means that the server isn't told which page asked.
  const asking = bob.waitForRequest((request) => request.resourceType() === 'fetch');
  await button(bob, 'Join').click();
  await expect(annsPicture.last()).toBeVisible();
  expect(await (await asking).headerValue('referer')).toBeNull();
  await expectConversation(bob, '1: Hello Bob');
  await write(bob, '2: Hello Ann');
  await expectConversation(ann, '1: Hello Bob', '2: Hello Ann');
});

test('whoever begins with a group is led to a link that they can send', async ({ person }) => {
  const ann = await person();
  await signUp(ann, 'Ann');
  await tap(ann, 'New message', 'New group');
  await expect(ann.getByText('Nobody else to add')).toBeVisible(); // the page before has such a button, too
  await tap(ann, 'Invite friends');
  // Not awaited yet: the promise in the page resolves when the app calls share, which takes the
  // tap below. Awaiting it here would block the test for good. Both functions are replaced, so the
  // app believes that it can share and no dialog of the system opens.
  const shared = ann.evaluate(
    () =>
      new Promise<ShareData>((share) =>
        Object.assign(navigator, {
          canShare: () => true,
          share: async (data: ShareData) => share(data),
        }),
      ),
  );
  await tap(ann, 'Share');
  expect((await shared).text).toContain('/sovna/invite?');
});

test('whoever goes back before they write finds who has invited them, also at the next start', async ({
  person,
}) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ann, 'Ann'), signUp(bob, 'Bob')]);
  // Drops the host of the link, so that Bob opens the same path at the address that the tests use.
  const { pathname, search } = new URL(await readInvitation(ann));
  await bob.goto(pathname + search);
  await expect(button(bob, 'Send a message')).toBeVisible();
  await tap(bob, 'Back');
  await expect(button(bob, 'Ann')).toBeVisible();
  // The invitation has to outlast a restart though no chat has been started from it.
  await bob.reload();
  await tap(bob, 'Ann');
  await startChat(bob);
  await write(bob, '1: Hello Ann');
  await join(ann, 'Bob');
});

test('a code on one phone leads the other one, which sees it, into a chat', async ({ person }) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ann, 'Ann'), signUp(bob, 'Bob')]);
  for (const page of [ann, bob]) await button(page, 'Invite friends with a link').click();
  await button(bob, 'Reset invitation').click({ trial: true }); // waits until the page stands still
  // Cuts the top 390 by 430 pixels out of Bob's screen. The code must lie fully within them: a
  // layout that moves it further down leaves Ann nothing to scan.
  await holdBeforeCamera(
    ann,
    await bob.screenshot({ clip: { x: 0, y: 0, width: 390, height: 430 } }),
  );
  await ann.getByRole('radio', { name: 'Scan' }).check();
  await startChat(ann);
  await write(ann, '1: Hello Bob');
  await button(bob, 'Back').click();
  await join(bob, 'Ann');
  await expectConversation(bob, '1: Hello Bob');
});

test('the first one in a hosted circle invites others, whom their key leads to each other', async ({
  person,
}) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  // An invitation of its own, not the one that enterByLink takes by default, since Ann has to be
  // the first in this circle.
  await enterByLink(ann, 'Ann', `/sovna/invite?${inject('firstInvitation')}`);
  await button(ann, 'Invite to this circle').click();
  const { pathname, search } = new URL(await copyLink(ann));
  await button(ann, 'Back').click();
  await enterByLink(bob, 'Bob', pathname + search);
  await expect(bob.getByText('Welcome to Sovna')).toBeVisible();
  // Bob came by Ann's link and may not invite others, so the two buttons tell their roles apart.
  await expect(button(bob, 'Invite to this circle')).toHaveCount(0);

  await button(bob, 'New message').click();
  // The search takes a key as well as a name, and finds Ann before there is any chat with her.
  await bob.getByRole('searchbox').fill(await readKey(ann));
  await bob.getByRole('main').last().getByRole('button', { name: 'Ann' }).click();
  await startChat(bob);
  await write(bob, '1: Hello Ann');
  await join(ann, 'Bob');
  await expectConversation(ann, '1: Hello Ann');
});

test('somebody who has given no key for chats gets an invitation first', async ({ person }) => {
  const ann = await person();
  await signUp(ann, 'Ann');
  await button(ann, 'Add friends').click();
  // An npub is a public key as Nostr writes it. It goes into the same field that takes a link in
  // the first test.
  await ann
    .getByRole('textbox')
    .fill('npub1sn0wdenkukak0d9dfczzeacvhkrgz92ak56egt7vdgzn8pv2wfqqhrjdv9');
  await button(ann, 'Next').click();
  // The same two steps as for anybody else, but they end in a dialog instead of a chat.
  await startChat(ann);
  await ann
    .getByRole('alertdialog', { name: 'Invite them first' })
    .getByRole('button', { name: 'Invite friends' })
    .click();
  await expect(button(ann, 'Reset invitation')).toBeVisible();
});

test('a group of two carries the other one’s name, and asks for no other', async ({ person }) => {
  const [ann, bob] = await Promise.all([person(), person()]);
  await Promise.all([signUp(ann, 'Ann'), signUp(bob, 'Bob')]);
  await follow(bob, await readInvitation(ann));
  await expect(button(bob, 'Send a message')).toHaveCount(0); // going back before that would lead to this page again
  await button(bob, 'Back').click();
  await chooseMembers(bob, ['Ann']);
  // Bob counts as a member himself, so choosing Ann alone makes two.
  await expect(bob.getByText('Members (2)')).toBeVisible();
  await expect(bob.getByLabel('Group name')).toHaveCount(0);
  await button(bob, 'Create').click();
  await expect(bob.getByRole('banner').getByRole('button', { name: 'Ann' })).toBeVisible();
});

/** Starts a chat from the page of the other person. */
async function startChat(page: Page): Promise<void> {
  await button(page, 'Send a message').click();
  await button(page, 'Continue').click();
}

/** Copies the link from the page with the code. */
async function copyLink(page: Page): Promise<string> {
  // Without this permission the browser could refuse to let the page read the clipboard below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await button(page, 'Link').click();
  await button(page, 'Copy link').click();
  // Copying takes a moment. Reading before this notice could return what the clipboard held
  // earlier.
  await expect(page.getByText('Copied')).toBeVisible();
  return page.evaluate(() => navigator.clipboard.readText());
}
