/*
 * Brings people to different places in the app and lets tapEverything press what it finds from
 * there, expecting no faults and nothing lost. Each entry of `beginnings` opens its own pages and
 * returns a scene: the page to explore and, if needed, a way to get there again. The test wraps
 * that entry in a setup function, which adds the words to type and a way to close everything.
 * Scenes that share a group in `alike` also share one set of tapped buttons, so a later scene has
 * less to do than an earlier one. Invitations come from one common list, which shrinks with use.
 */
import { nip19 } from 'nostr-tools';
import type { Page } from 'playwright';
import { describe, inject } from 'vitest';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { handOver, meet, readInvitation, startGroup, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { enterByLink, signUp } from './signUp.ts';
import { tapEverything } from './tapEverything.ts';

type NewPage = () => Promise<Page>;
/** Somebody, and how they come there once more if it isn't the first page. */
type Scene = [page: Page, arrive?: () => Promise<unknown>];

/**
 * Sixty-four hex characters make the 32 bytes that nsecEncode needs.
 */
const newKey = () => nip19.nsecEncode(Buffer.from(generate64RandomHexChars(), 'hex'));
const linkTo = (invitation: string) => `/sovna/invite?${invitation}`;
const home = (page: Page) =>
  expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible({ timeout: 60_000 });
/**
 * A copy, because pop() takes invitations out of it and the injected list should stay whole. What
 * one setup has taken is gone for those after it.
 */
const circles = [...inject('invitationsToEnd')];

/** Each brings somebody to where they look around. */
const beginnings: Record<string, (newPage: NewPage) => Promise<Scene>> = {
  async 'shares something'(newPage) {
    const [ada, ben] = await Promise.all([newPage(), newPage()]);
    await meet(ada, ben, 'Hello');
    await write(ada, 'Hello Ben');
    // `ready` resolves once a service worker is active for the page, so nothing is shared before
    // that.
    await ada.evaluate(() => navigator.serviceWorker.ready);
    const share = async () => {
      await handOver(ada, { text: 'Look at this' });
      await expect(ada.getByRole('heading', { name: 'Choose a chat' })).toBeVisible();
    };
    await share();
    return [ada, share];
  },

  async 'follows an invitation'(newPage) {
    const [ada, ben] = await Promise.all([newPage(), newPage()]);
    await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben')]);
    // The host is dropped, as goto() resolves a bare path and query against the base URL of the
    // test's browser.
    const { pathname, search } = new URL(await readInvitation(ada));
    const follow = async () => {
      await ben.goto(pathname + search);
      await expect(ben.getByRole('button', { name: 'Send a message' })).toBeVisible();
    };
    await follow();
    return [ben, follow];
  },

  async 'has a friend'(newPage) {
    const [ada, ben] = await Promise.all([newPage(), newPage()]);
    await meet(ada, ben, 'Hello');
    await write(ada, 'Hello Ben');
    // Leaves the chat, so that the scene begins where the default way back, '/', leads too.
    await ada.goto('/');
    await home(ada);
    return [ada];
  },

  async 'comes back with a key'(newPage) {
    // One key logs in on two pages. The first joins a circle and is closed once its chats are
    // there; the second starts afresh and must be offered that one circle, hence the (1).
    const key = newKey();
    const old = await newPage();
    await logIn(old, key);
    await expect(old.getByRole('heading', { name: 'Join a circle', exact: true })).toBeVisible();
    await old.goto(linkTo(circles.pop() ?? ''));
    await old.getByRole('button', { name: 'Join circle' }).click();
    await home(old);
    await old.close();
    const page = await newPage();
    await logIn(page, key);
    await expect(page.getByRole('button', { name: 'Restore circles (1)' })).toBeVisible();
    return [page];
  },

  'is new': async (newPage) => [await newPage()],

  async 'has a group in a circle of their own'(newPage) {
    const [ada, ben, cid] = await Promise.all([newPage(), newPage(), newPage()]);
    const link = linkTo(circles.pop() ?? '');
    await enterByLink(ada, 'Ada', link);
    // Ada is in before the other two open the link, and all three are in before the group is
    // started with Ben and Cid by name.
    await Promise.all([enterByLink(ben, 'Ben', link), enterByLink(cid, 'Cid', link)]);
    await startGroup(ada, 'Band', ['Ben', 'Cid']);
    await expect(ada.getByRole('textbox', { name: 'Message' })).toBeVisible();
    await ada.goto('/');
    await home(ada);
    return [ada];
  },
};

/** Who finds the same pages behind the first one: what one of them has tapped, the next leaves out. */
const alike = [
  ['shares something', 'follows an invitation', 'has a friend'],
  ['comes back with a key', 'is new'],
  ['has a group in a circle of their own'],
].map((names) => ({ names, tapped: new Set<string>() }));
// Somebody new has no chats. Whoever has a friend looks at what can be done with them.
alike[1]?.tapped.add('Note to self alertdialog: Continue');

/** `THUMB=1 npx vitest run --project people everyButton`: each of the six takes some minutes. */
describe.runIf(process.env.THUMB)('a thumb that taps everything twice', () => {
  test.for(Object.entries(beginnings))(
    'presses nothing else, when somebody %s',
    { timeout: 900_000 },
    async ([name, begin], { person }) => {
      const { tapped } = alike.find(({ names }) => names.includes(name)) ?? { tapped: new Set() };
      // The set may hold entries from earlier scenes or the one put in above. If it starts with 1
      // and ends with 41, the log says 40 buttons.
      const before = tapped.size;
      const { faults, lost } = await tapEverything(async () => {
        const pages: Page[] = [];
        const newPage = async () => {
          const page = await person();
          pages.push(page);
          return page;
        };
        // Without a way of its own, a scene is reached again by opening '/'.
        const [page, arrive = () => page.goto('/')] = await begin(newPage);
        await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
        const words = {
          'Group name': 'Trip',
          Address: inject('relayUrl').replace('ws', 'http'),
          'nsec… or bunker://…': newKey(),
          'Paste an invitation link': `sovna://invite?${circles.pop()}`,
        };
        // Closes whole contexts and not just pages: a page that a scene has closed itself still
        // has its context open.
        const leave = () => Promise.all(pages.map((one) => one.context().close()));
        return { page, arrive, words, leave };
      }, tapped);
      console.log(`${tapped.size - before} buttons, when somebody ${name}`);
      // Both lists are compared at once, so a failure shows the faults and the lost buttons
      // together.
      expect({ faults, lost }).toEqual({ faults: [], lost: [] });
    },
  );
});

/**
 * Doesn't wait for an outcome, because that differs: a key without circles leads to 'Join a
 * circle', a known one to 'Restore circles'. The caller waits for what it expects.
 */
async function logIn(page: Page, key: string): Promise<void> {
  await page.getByRole('button', { name: 'I have an account' }).click();
  await page.getByLabel('nsec… or bunker://…').fill(key);
  await page.getByRole('button', { name: 'Log in' }).click();
}
