import { nip19 } from 'nostr-tools';
import type { Page } from 'playwright';
import { describe, inject } from 'vitest';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { handOver, meet, readInvitation, startGroup } from './chatting.ts';
import { expect, test } from './people.ts';
import { QuickThumb } from './QuickThumb.ts';
import { enterByLink, signUp } from './signUp.ts';

type NewPerson = () => Promise<Page>;
/** Somebody, and the address that leads there once more if it isn't that of the app. */
type Scene = [page: Page, start?: string];

const key = nip19.nsecEncode(Buffer.from(generate64RandomHexChars(), 'hex'));
const linkTo = (invitation: string) => `/sovna/invite?${invitation}`;
const home = (page: Page) => expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();

/** Each brings somebody to where they look around. */
const beginnings: Record<string, (person: NewPerson) => Promise<Scene>> = {
  'is new': async (person) => [await person()],

  async 'comes back with a key'(person) {
    const old = await person();
    await logIn(old);
    await expect(old.getByRole('heading', { name: 'Join a circle', exact: true })).toBeVisible();
    await old.goto(linkTo(inject('invitation')));
    await old.getByRole('button', { name: 'Join circle' }).click();
    await home(old);
    await old.close();
    const page = await person();
    await logIn(page);
    await expect(page.getByRole('button', { name: 'Restore circles (1)' })).toBeVisible();
    return [page];
  },

  async 'has a friend'(person) {
    const [ada, ben] = await Promise.all([person(), person()]);
    await meet(ada, ben, 'Hello');
    await ada.goto('/');
    await home(ada);
    return [ada];
  },

  async 'has a group in a circle of their own'(person) {
    const [ada, ben, cid] = await Promise.all([person(), person(), person()]);
    await enterByLink(ada, 'Ada', linkTo(inject('invitationToEnd')));
    await enterByLink(ben, 'Ben', linkTo(inject('invitationToEnd')));
    await enterByLink(cid, 'Cid', linkTo(inject('invitationToEnd')));
    await startGroup(ada, 'Band', ['Ben', 'Cid']);
    await expect(ada.getByRole('textbox', { name: 'Message' })).toBeVisible();
    await ada.goto('/');
    await home(ada);
    return [ada];
  },

  async 'shares something'(person) {
    const [ada, ben] = await Promise.all([person(), person()]);
    await meet(ada, ben, 'Hello');
    await ada.evaluate(() => navigator.serviceWorker.ready);
    await handOver(ada, { text: 'Look at this' });
    await expect(ada.getByRole('heading', { name: 'Choose a chat' })).toBeVisible();
    return [ada];
  },

  async 'follows an invitation'(person) {
    const [ada, ben] = await Promise.all([person(), person()]);
    await Promise.all([signUp(ada, 'Ada'), signUp(ben, 'Ben')]);
    const { pathname, search } = new URL(await readInvitation(ada));
    await ben.goto(pathname + search);
    await expect(ben.getByRole('button', { name: 'Send a message' })).toBeVisible();
    return [ben, pathname + search];
  },
};

/** `THUMB=1 npx vitest run --project people everyButton`: each of the six takes up to a quarter of an hour. */
describe.runIf(process.env.THUMB).concurrent('a thumb that taps everything twice', () => {
  test.for(Object.entries(beginnings))(
    'presses nothing else, when somebody %s',
    { timeout: 900_000 },
    async ([, begin], { person }) => {
      const [page, start] = await begin(person);
      await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
      const thumb = new QuickThumb(page, {
        Address: inject('relayUrl').replace('ws', 'http'),
        'nsec… or bunker://…': key,
        'Paste an invitation link': `sovna://invite?${inject('invitation')}`,
      });
      await thumb.walk(start);
      expect(thumb.faults).toEqual([]);
    },
  );
});

async function logIn(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'I have an account' }).click();
  await page.getByLabel('nsec… or bunker://…').fill(key);
  await page.getByRole('button', { name: 'Log in' }).click();
}
