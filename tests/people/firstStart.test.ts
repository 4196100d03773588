/*
 * Takes people from an empty browser into a circle, and checks what they see when something on the
 * way is missing: the network, a single file, a browser feature, a camera, or the app itself
 * because another tab has it. Routes, init scripts and the server of serveWithout bring these
 * conditions about; many have to be in place before the page loads, which is what the callback of
 * person is for. The signing up itself is left to shared helpers, and home shows that somebody has
 * arrived. Three tests read the built files instead of using the pages.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { nip19 } from 'nostr-tools';
import type { Page, Route } from 'playwright';
import { inject, onTestFinished } from 'vitest';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { qrCode } from '../support/qrCode.ts';
import { readInvitation } from './chatting.ts';
import { chooseLook } from './chooseLook.ts';
import { holdBeforeCamera } from './holdBeforeCamera.ts';
import { setVisibility } from './notices.ts';
import { button, expect, tap, test } from './people.ts';
import { choosePhoto, createAccount, joinRelay, signUp } from './signUp.ts';
import { untilStored } from './untilStored.ts';

/**
 * Constants, because unroute has to be given the same pattern as route.
 */
const SETTINGS = '**/assets/SettingSlider-*';
/** With it the app finds out whether the server is there. */
const PROBE = '**/serviceWorker.js';

const home = (page: Page) => page.getByRole('heading', { name: 'Chats' });

test('somebody new is in a circle, and still there after a reload', async ({ person }) => {
  const page = await person();
  await signUp(page, 'Ada');
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.evaluate(() => localStorage.clear()); // a browser that is killed now would not have written it
  await page.reload();
  const create = page.getByRole('button', { name: 'Create an account' });
  // Waits for whichever of the two pages comes. The isVisible below does not wait, and would say
  // false on a page that is still empty.
  await home(page).or(create).waitFor();
  expect(await create.isVisible()).toBe(false);
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await expect(page.getByText('Ada', { exact: true })).toBeVisible();
});

test('somebody new gets in on an iPhone, which never says that it is idle', async ({ person }) => {
  const page = await person();
  // An init script runs before the scripts of a page, but only from the next load on; hence the
  // reload.
  await page.addInitScript(() => Reflect.deleteProperty(window, 'requestIdleCallback'));
  await page.reload();
  await signUp(page, 'Fay');
});

test('somebody new gets in where another app on an iPhone shows the page, without a service worker', async ({
  person,
}) => {
  const page = await person();
  // The property belongs to the prototype, so deleting it from navigator itself would change
  // nothing.
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'));
  await page.reload();
  await signUp(page, 'Ida');
});

// Each row has a name for the title, a script that takes something away before the app starts, and
// the text that the alert must show. In the last row even reading localStorage or sessionStorage
// throws, so the first page must manage without touching them unguarded.
test.for([
  ['an older browser', "Reflect.deleteProperty(AbortSignal, 'any')", /browser is too old/],
  [
    'a window without files, as private ones',
    'StorageManager.prototype.getDirectory = () => Promise.reject(new DOMException())',
    /window keeps nothing/,
  ],
  [
    'a browser that is told to keep nothing',
    `StorageManager.prototype.getDirectory = () => Promise.reject(new DOMException());
    for (const name of ['localStorage', 'sessionStorage'])
      Object.defineProperty(window, name, { get: () => { throw new DOMException(); } });`,
    /window keeps nothing/,
  ],
] as const)(
  'whoever comes with %s reads on the first page what to do',
  async ([, lack, reason], { person }) => {
    const page = await person();
    await page.addInitScript(lack);
    await page.reload();
    await expect(page.getByRole('alert')).toHaveText(reason);
    // A list also checks the number: “Try again” must be the only button, with no way on into an
    // app that cannot work.
    await expect(page.getByRole('button')).toHaveText(['Try again']);
  },
);

test('a network that goes while the app is loading leaves nobody before an empty page', async ({
  person,
}) => {
  // The route reads this at each request, so the network can come back without a change of routes.
  let isGone = true;
  const page = await person(async (phone) => {
    await phone.route(/\/assets\/first-.*\.js/, (route) =>
      isGone ? route.abort() : route.continue(),
    );
  });
  // The empty root shows that the file was really missed. The test does not reload after this, so
  // the page itself has to try again.
  await expect(page.locator('#root')).toBeEmpty();
  isGone = false;
  await expect(page.getByRole('button', { name: 'Create an account' })).toBeVisible();
});

test('whoever taps before a page is loaded sees that it comes, or reads that it does not', async ({
  person,
}) => {
  const late: Route[] = [];
  const isLate = /\/assets\/(KnNewMessagePage|openQRCodePage)-.*\.js/;
  const page = await person(async (phone) => {
    // The requests are collected and not answered, which keeps them pending and the sign of
    // loading on the screen.
    await phone.route(isLate, (route) => void late.push(route));
    // With the probe refused as well, the app takes the server to be out of reach, not just one
    // file.
    await phone.route(PROBE, (route) => route.abort());
  });
  await signUp(page, 'Jan');
  const pages = [
    ['Invite friends with a link', 'Reset invitation'],
    ['New message', 'New group'],
  ] as const;
  for (const [button, onPage] of pages) {
    await tap(page, button);
    await expect(page.getByRole('img', { name: 'Loading…' })).toBeVisible();
    // splice(0) empties the list while it hands over the routes. Without that, the second round
    // would abort those of the first again, and Playwright throws for a route that is already
    // handled.
    for (const route of late.splice(0)) await route.abort();
    await expect(page.getByRole('status')).toContainText('again');
    await expect(page.getByRole('button', { name: onPage })).toHaveCount(0);
  }
  // Only the pages can be loaded again; the probe stays refused. The same two taps must now
  // succeed without a reload.
  await page.context().unroute(isLate);
  for (const [button, onPage] of pages) {
    await tap(page, button);
    await expect(page.getByRole('button', { name: onPage })).toBeVisible();
    await page.goBack();
  }
});

test('a gap in the network leaves nobody who was invited before an empty list', async ({
  person,
}) => {
  const ada = await person();
  await signUp(ada, 'Ada');
  // The path and the query are enough: goto completes them with the address of the app under test.
  const { pathname, search } = new URL(await readInvitation(ada));
  let failures = 6; // more than the app needs to load the page ahead of time, and once more when it is wanted
  const page = await person(async (phone) => {
    // The probe reads the counter but does not change it. Only requests for the page count down:
    // with 6 at the start, six of them fail, the counter is 0, and from then on both the probe and
    // the seventh request get through.
    await phone.route(PROBE, (route) => (failures > 0 ? route.abort() : route.continue()));
    await phone.route(/\/assets\/ContactUserInfoPage-.*\.js/, (route) =>
      failures-- > 0 ? route.abort() : route.continue(),
    );
  });
  await page.goto(pathname + search);
  await createAccount(page, 'Ben');
  await tap(page, 'Join circle');
  await expect(page.getByRole('button', { name: 'Send a message' })).toBeVisible();
});

test('a network that goes after “Next” costs nobody a second tap', async ({ person }) => {
  let isGone = true;
  const page = await person(async (phone) => {
    await phone.route(/Worker-[^/]*\.js/, (route) => (isGone ? route.abort() : route.continue()));
  });
  // The wait starts before the account is made, since an event that has already happened would not
  // be caught.
  const missed = page.waitForEvent('requestfailed');
  await createAccount(page, 'Jo');
  await missed;
  await expect(page.getByRole('img', { name: 'Loading' })).toBeVisible();
  isGone = false;
  // Nothing is tapped after the network is back, so the step has to go on by itself.
  await expect(page.getByRole('heading', { name: 'Join a circle' })).toBeVisible();
});

test('nobody is asked whether the app may keep things before it has any', async ({ person }) => {
  const page = await person();
  let questions = 0;
  // The function runs in the test and not in the page, so its count outlasts the reload. It
  // returns the new count, 1 for the first question, which the app gets as a truthy answer.
  await page.exposeFunction('ask', () => ++questions);
  await page.addInitScript('StorageManager.prototype.persist = () => ask()');
  await page.reload();
  await expect(page.getByRole('button', { name: 'Create an account' })).toBeVisible();
  // Checked after the button has appeared, so that a question asked during the start would have
  // been counted.
  expect(questions).toBe(0);
  await createAccount(page, 'Gil');
  // The app may ask a little after the account is made; hence the poll. A second question before
  // the first look would fail here, too.
  await expect.poll(() => questions).toBe(1);
});

test('the built app suits Safari, too', async ({ person }) => {
  const { request } = (await person()).context();
  const load = async (path = '') => (await request.get(path)).text();
  const html = await load('/');
  // The addresses of the script and the styles are read from the page, since the names of built
  // files change with their content.
  const start = await load(/ src="(\/assets\/[^"]+\.js)"/.exec(html)?.[1]);
  expect(start, 'what waits at the start is in a file of its own').toContain('storage.persist()');
  const styles = await load(/ href="(\/assets\/[^"]+\.css)"/.exec(html)?.[1]);
  // Safari knows this property only with its prefix.
  expect(styles).toContain('-webkit-user-select:none');
  // Read from the folder, because the page names only the files for the start, and the two
  // searches below must see all scripts.
  const folder = `${inject('appFolder')}/assets`;
  const scripts = readdirSync(folder).filter((name) => name.endsWith('.js'));
  const code = scripts.map((name) => readFileSync(`${folder}/${name}`, 'utf8')).join('\n');
  // Matches an import whose brackets are still open where the name appears. The result is null if
  // there is none, which fails the check as well.
  const engines = code.match(/import\([^)]*initNostrMls/g);
  expect(engines, 'a second import of what waits for WebAssembly would not wait').toHaveLength(1);
  // Finds imports, static or dynamic, from the file of a worker. Importing such a file runs the
  // code of the worker again where it was only wanted for one of its parts. No match gives null,
  // so the empty list stands in for it.
  const runTwice = code.match(/(from|import)\(?["'`]\.\/\w+Worker-[^"'`]+/g) ?? [];
  expect(runTwice, 'what a file of a worker has is imported from elsewhere').toEqual([]);
});

test('the first screen is small enough for a slow network', async ({ person }) => {
  const { request } = (await person()).context();
  const html = await (await request.get('/')).text();
  // Scripts that are only linked, for loading ahead, count as well as those that run.
  const scripts = [...html.matchAll(/(?:src|href)="(\/[^"]+\.js)"/g)].map(([, path = '']) => path);
  // Compressed here, so that the result does not depend on whether the server compresses.
  const files = scripts.map(async (path) => gzipSync(await (await request.get(path)).body()));
  const sizes = (await Promise.all(files)).map(({ length }) => length);
  // The limit is for the sum, in bytes. Without a start value, reduce throws on an empty list, so
  // a page in which no script was found fails instead of passing with 0.
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(130_000);
});

test('the trace of events stays with those who develop', async ({ person }) => {
  const { request } = (await person()).context();
  // The reasons are collected from the sources, so a new one is covered without a change here, as
  // long as it is written as a plain string in single quotes.
  const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('.ts'))
    .map((path) => readFileSync(`src/${path}`, 'utf8'));
  const calls = sources.flatMap((source) => [
    ...source.matchAll(/trace\('dropped', \w+, '([^']+)'/g),
  ]);
  const reasons = new Set(calls.map(([, reason = '']) => reason));
  // Guards the pattern: if it matched nothing, the loops below would have nothing to compare and
  // would pass. The count of paths is checked for the same reason.
  expect(reasons.size).toBeGreaterThan(5);
  const worker = await (await request.get('/serviceWorker.js')).text();
  // The service worker names the scripts that it stores, also those that the first page does not
  // load.
  const paths = [...worker.matchAll(/"(\/assets\/[^"]+\.js)"/g)].map(([, path = '']) => path);
  expect(paths.length).toBeGreaterThan(5);
  for (const path of paths) {
    const script = await (await request.get(path)).text();
    for (const reason of reasons) expect(script.includes(reason), `${path}: ${reason}`).toBe(false);
  }
});

test('an invitation waits for an answer, however often the app is closed before', async ({
  person,
}) => {
  let page = await person();
  const phone = page.context();
  // Closes the page but keeps its context, and with it what the browser has stored. It sets page
  // anew, so nothing may hold on to the old one.
  const openAgain = async () => {
    await page.close();
    page = await phone.newPage();
    await page.goto('/');
  };
  // A function, because a locator belongs to the page it was made from and would be useless after
  // openAgain.
  const question = () => page.getByRole('alertdialog', { name: 'Join circle' });
  await page.goto(`/sovna/invite?${inject('invitation')}`);
  await page.getByRole('button', { name: 'Create an account' }).click();
  // The first closing comes before there is an account, the second while the question is open, the
  // third after joining. From here on the address no longer carries the invitation, so it has to
  // come from what was stored.
  await openAgain();
  await expect(page.getByText('An invitation is waiting for you')).toBeVisible();
  await createAccount(page, 'Ben');
  await expect(question()).toBeVisible();
  await openAgain();
  await question().getByRole('button', { name: 'Join circle' }).click();
  await expect(page.getByRole('button', { name: 'New message', exact: true })).toBeVisible();
  await openAgain();
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Circle settings' })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('button', { name: 'New message', exact: true })).toBeVisible();
  // The address, too, must have left the path of the invitation behind.
  await expect(page).toHaveURL(({ pathname }) => pathname === '/');
});

test.for(['material', 'ios'])(
  'who looks into the settings while the circle opens stays there, in the %s look',
  async (look, { person }) => {
    // The executor of a promise runs at once, so answer is the real resolve before anybody can
    // call it.
    let answer = () => {};
    const isTime = new Promise<void>((resolve) => {
      answer = resolve;
    });
    const page = await person(async (phone) => {
      // Holds the request to join until answer is called, which gives time to open the settings
      // first.
      await phone.route('**/api/join-with-invitation*', async (route) => {
        await isTime;
        await route.continue();
      });
    });
    await chooseLook(page, look);
    await page.goto(`/sovna/invite?${inject('invitation')}`);
    await createAccount(page, 'Kim');
    const join = page.getByRole('alertdialog').getByRole('button', { name: 'Join circle' });
    await expect(join).toBeVisible();
    // The question has to come back after a reload; it is answered only then.
    await page.reload();
    await join.click();
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await expect(page.getByRole('button', { name: 'Log out' })).toBeVisible();
    answer();
    // This button is on the settings page. It can be tapped only if the circle, which opens now,
    // has not led away from there.
    await page.getByRole('button', { name: 'Circle settings' }).click();
    await expect(page.getByText('family', { exact: true }).last()).toBeVisible();
  },
);

test('the back button closes pages also after it has put the app aside', async ({ person }) => {
  // This page only lends its address and its context; the app under test runs in the tab that it
  // opens.
  const other = await person();
  const address = other.url();
  await other.goto('about:blank');
  // As an installed app: nothing was open before it.
  const opened = other.context().waitForEvent('page');
  await other.evaluate((url) => void open(url, '_blank', 'noopener'), address);
  const page = await opened;
  const create = page.getByRole('button', { name: 'Create an account' });
  await expect(create).toBeVisible();
  // There is no earlier page to go to, so this step closes nothing. The next one checks that a
  // page opened afterwards is closed by the back button all the same.
  await page.goBack();
  await create.click();
  await expect(page.getByLabel('First name')).toBeVisible();
  await page.goBack();
  await expect(page.getByLabel('First name')).toBeHidden();
});

test('whoever has a key finds their circles on a new device', async ({ person }) => {
  // 64 hexadecimal digits make the 32 bytes of a key, which nip19 writes as nsec. Both devices log
  // in with this one key.
  const key = nip19.nsecEncode(Buffer.from(generate64RandomHexChars(), 'hex'));
  const old = await person();
  await logIn(old, key);
  await old.getByRole('button', { name: 'I have an invitation' }).click();
  await old.getByRole('button', { name: 'Continue' }).click();
  await old.getByLabel('Paste an invitation link').fill(`sovna://invite?${inject('invitation')}`);
  await old.getByRole('button', { name: 'Next' }).click();
  await old.getByRole('button', { name: 'Join circle' }).click();
  await expect(home(old)).toBeVisible();

  // A person of its own, with nothing stored. The 1 in the button is the circle joined on the old
  // device, so it can only be known through the key.
  const recent = await person();
  await logIn(recent, key);
  await recent.getByRole('button', { name: 'Restore circles (1)' }).click();
  await expect(home(recent)).toBeVisible();
});

test('a circle service that is silent holds nobody up, and covers nothing later', async ({
  person,
}) => {
  const page = await person(async (phone) => {
    // A handler that does nothing leaves the request pending: no answer, and no error either.
    await phone.route('**/api/relay-address*', () => {});
  });
  // The clock has to be in place before the login starts its wait; runFor then lets 5000 ms pass
  // at once.
  await page.clock.install();
  const key = nip19.nsecEncode(Buffer.from(generate64RandomHexChars(), 'hex'));
  const asked = () => page.waitForRequest(/relay-address/);
  const choice = page.getByRole('heading', { name: 'Join a circle' });
  // asked() stands first, so that the test already listens when the tap sends the request.
  await Promise.all([asked(), logIn(page, key)]);
  await page.goBack();
  await expect(page.getByRole('heading', { name: 'Join your first circle' })).toBeVisible();
  await page.clock.runFor(5000);
  // Whoever went back in the meantime must not be taken to the next page when the wait of the
  // first try runs out.
  await expect(choice).toHaveCount(0);
  await Promise.all([asked(), page.getByRole('button', { name: 'Join a circle' }).click()]);
  await page.clock.runFor(5000);
  // The second try is not left, so here the end of the wait does lead on, although no answer came.
  await expect(choice).toBeVisible();
});

test('a mistyped key is no way in', async ({ person }) => {
  const page = await person();
  const key = nip19.nsecEncode(Buffer.from(generate64RandomHexChars(), 'hex'));
  // Changes the last character to a different one in each case: q becomes p, anything else becomes
  // q. The checksum of the key then no longer fits.
  await openLogin(
    page,
    key.replace(/.$/, (last) => (last === 'q' ? 'p' : 'q')),
  );
  await expect(page.getByText('This key doesn’t work. Copy the whole key.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Log in' })).toBeDisabled();
});

test('whoever comes back without a network before the app is stored finds its first page', async ({
  person,
}) => {
  const page = await person();
  // The files of the workers never come, so the app cannot be stored as a whole. The pattern does
  // not match serviceWorker.js, which has no hyphen after “Worker” and is still served.
  await page.goto(await serveWithout(/Worker-/));
  await expect(button(page, 'Create an account')).toBeVisible();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.context().setOffline(true);
  // Returns as soon as the answer begins and does not wait for the load event, which files that
  // are still missing could hold up. The check below waits for the page.
  await page.reload({ waitUntil: 'commit' });
  await expect(button(page, 'Create an account')).toBeVisible();
});

test('somebody new needs no large file, also not to come back without a network', async ({
  person,
}) => {
  const page = await person();
  // Requests for these files stay open without an end, so any step that waited for one of them
  // would fail the test.
  await page.goto(await serveWithout(/mediabunny|secp256k1|zxing/));
  await createAccount(page, 'Ida');
  const nextStep = page.getByRole('button', { name: 'Start without an invitation' });
  await expect(nextStep).toBeVisible();
  await page.context().setOffline(true);
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Join your first circle' })).toBeVisible();
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  // The settings were opened offline; the rest of their page has to follow by itself now.
  await page.context().setOffline(false);
  await expect(page.getByRole('button', { name: 'Log out' })).toBeVisible();
});

test('without a network the account is there, and the circle as soon as it can', async ({
  person,
}) => {
  const page = await person();
  // The opposite of the tests above: the whole app must be stored before the network goes, since
  // it is reloaded without one.
  await untilStored(page);
  await page.context().setOffline(true);
  await page.reload();
  await createAccount(page, 'Cem');
  await joinRelay(page, inject('relayUrl'));
  await page.getByRole('button', { name: 'Join anyway' }).click();
  await expect(page.getByRole('heading', { name: /connect/i })).toBeVisible();
  await page.context().setOffline(false);
  // No tap comes between the return of the network and this check, so the app has to connect by
  // itself.
  await expect(home(page)).toBeVisible();
});

test('a network that is lost while the app still loads takes no page away: the rest comes later', async ({
  person,
}) => {
  const page = await person(async (phone) => {
    for (const file of [SETTINGS, PROBE]) await phone.route(file, (route) => route.abort());
  });
  // Listens before signing up, so that the failure is seen whenever the app loads the file ahead
  // of time. Only after it does the test lift the routes; otherwise the file might simply load at
  // the first try.
  const failed = page.waitForEvent('requestfailed');
  await signUp(page, 'Ivo');
  await failed;
  for (const file of [SETTINGS, PROBE]) await page.context().unroute(file);
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await expect(page.getByText('Ivo', { exact: true })).toBeVisible();
});

test('where the browser never asks again for a part of the app, as Firefox, one tap starts it anew', async ({
  person,
}) => {
  const missed = /\/assets\/(SettingSlider|KnNewMessagePage)-/;
  const page = await person(async (phone) => {
    // The probe is not refused here: the server can be reached, and only these parts of the app
    // fail.
    await phone.route(missed, (route) => route.abort());
  });
  await signUp(page, 'Lou');
  // The tap itself makes the page load again. The wait stands beside it in Promise.all, because
  // the event could pass before a later line listened for it.
  await Promise.all([page.waitForEvent('domcontentloaded'), tap(page, 'New message')]);
  await tap(page, 'Settings');
  const tryAgain = button(page, 'Try again');
  // The parts are still refused after that new start. Now the app must show a button instead of
  // starting itself again without an end.
  await expect(tryAgain).toBeVisible();
  await page.context().unroute(missed);
  // The same button starts the page anew, this time with the files within reach.
  await Promise.all([page.waitForEvent('domcontentloaded'), tryAgain.click()]);
  await tap(page, 'Settings');
  await expect(page.getByText('Lou', { exact: true })).toBeVisible();
});

test('a code leads into its circle, held before the camera or as a picture', async ({ person }) => {
  const code = await qrCode(`sovna://invite?${inject('invitation')}`);
  const page = await person();
  await createAccount(page, 'Eva');
  await page.getByRole('button', { name: 'I have an invitation' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const question = page.getByRole('alertdialog');

  await page.evaluate(() => {
    // Lets the page find no camera, whatever the machine that runs the test has.
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('Refused', 'NotFoundError'));
  });
  await page.getByRole('button', { name: 'Scan QR code' }).click();
  await expect(question).toContainText('finds no camera');
  await question.getByRole('button', { name: 'OK' }).click();
  await choosePhoto(page, code);
  // Cancel leaves the invitation unused, so the same code can be tried again before the camera.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(question).toHaveCount(0);

  await holdBeforeCamera(page, code);
  await page.getByRole('button', { name: 'Scan QR code' }).click();
  await question.getByRole('button', { name: 'Join circle' }).click();
  await expect(home(page)).toBeVisible();
});

test('a second tab says where the app is open, and goes on by itself once that one is closed', async ({
  person,
}) => {
  const first = await person();
  await signUp(first, 'Dee');
  const second = await first.context().newPage();
  await second.goto(`/sovna/invite?${inject('invitation')}`);
  await expect(second.getByText('Sovna is open in another tab')).toBeVisible();
  // The invitation was opened in the second tab, but the first one has the app and therefore asks
  // the question.
  await expect(first.getByRole('alertdialog')).toContainText('Join circle');
  await first.close();
  // Nobody answered in the first tab, so the question must come again here, and without a reload.
  await expect(second.getByRole('alertdialog')).toContainText('Join circle');
  await second.getByRole('button', { name: 'Cancel' }).click();
  await expect(home(second)).toBeVisible();
});

test('the app goes on in the tab that people open last, and in the one before when that is closed', async ({
  person,
}) => {
  const first = await person();
  await signUp(first, 'Ida');
  // Also after its next start.
  await first.addInitScript(() => {
    // Holds for later loads of this tab; setVisibility is for the page that is open now.
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: 'hidden' });
  });
  await setVisibility(first, 'hidden');
  // As phones do with hidden tabs after some minutes.
  const device = await first.context().newCDPSession(first);
  // A frozen tab runs no code and cannot hand anything over, so the second tab must get the app
  // without its help.
  await device.send('Page.setWebLifecycleState', { state: 'frozen' });
  const asksToJoin = (page: Page) =>
    expect(page.getByRole('alertdialog')).toContainText('Join circle');
  const second = await first.context().newPage();
  await second.goto(`/sovna/invite?${inject('invitation')}`);
  await asksToJoin(second);
  // Has to come before the second tab closes, since the first can only take over again while it
  // runs.
  await device.send('Page.setWebLifecycleState', { state: 'active' });
  await second.close();
  await asksToJoin(first);

  const third = await first.context().newPage();
  await third.goto('/');
  await asksToJoin(third);
  // Being visible again is not enough to take the app back: the third tab was opened last and
  // keeps it.
  await setVisibility(first, 'visible');
  await expect(first.getByText('Sovna is open in another tab')).toBeVisible();
});

test('a page that Safari keeps when people go on in its tab does not hold the databases', async ({
  person,
}) => {
  const left = await person();
  await signUp(left, 'Hal');
  // Sends the events of a page that is kept when people leave it. persisted is what tells the app
  // that this page may come back as it was.
  const happen = (type: string) =>
    left.evaluate((type) => {
      dispatchEvent(new PageTransitionEvent(type, { persisted: true }));
    }, type);
  // From here on the left page still exists but must have let go of the databases; the next one
  // could not show the name otherwise.
  await happen('pagehide');
  const next = await left.context().newPage();
  await next.goto('/');
  await next.getByRole('button', { name: 'Settings', exact: true }).click();
  await expect(next.getByText('Hal', { exact: true })).toBeVisible();
  await next.close();
  // The page that comes back has to load anew, as another one has used the databases since. The
  // wait for load starts before the event is sent.
  await Promise.all([left.waitForEvent('load'), happen('pageshow')]);
  await expect(home(left)).toBeVisible();
});

/** Serves the app, but never answers for these files. */
async function serveWithout(files: RegExp): Promise<string> {
  const server = createServer(async ({ url = '' }, response) => {
    // Returning without an answer keeps the connection open, so the browser goes on waiting
    // instead of seeing an error.
    if (files.test(url)) return;
    const file = await fetch(new URL(url, inject('appUrl')));
    const type = file.headers.get('content-type') ?? '';
    // The type has to be passed on, as browsers refuse module scripts and service workers without
    // a fitting one. Other headers are left out: fetch has already unpacked the body, so an
    // encoding or a length copied from the first answer could be wrong.
    response.writeHead(file.status, { 'content-type': type });
    response.end(Buffer.from(await file.arrayBuffer()));
  });
  // Port 0 lets the system choose a free one. Browsers treat the loopback address as secure even
  // without TLS, and service workers need that.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // close alone would wait for the requests that were never answered.
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Fills in the key but does not log in, for the test in which the button must stay disabled.
 */
async function openLogin(page: Page, key: string): Promise<void> {
  await page.getByRole('button', { name: 'I have an account' }).click();
  await page.getByLabel('nsec… or bunker://…').fill(key);
}

/**
 * Does not wait for the outcome; the callers wait for the page that they expect next.
 */
async function logIn(page: Page, key: string): Promise<void> {
  await openLogin(page, key);
  await page.getByRole('button', { name: 'Log in' }).click();
}
