import { bytesToHex } from '@noble/hashes/utils.js';
import { beforeEach, expect, onTestFinished, vi } from 'vitest';
import { startPeers } from '../../../dev/startPeers.ts';
import { test as base } from '../../../tests/clients/clients.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { eventually } from '../../../tests/support/eventually.ts';
import { MoodyRelay } from '../../../tests/support/MoodyRelay.ts';
import { OtherApp } from '../../../tests/support/OtherApp.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Profile } from './profileContent.ts';

/** As another app has written it. */
const known = {
  name: 'ann',
  display_name: 'Ann Lee',
  about: 'Sails',
  picture: 'https://example.org/ann.png',
  nip05: 'ann@example.org',
  lud06: 'LNURL1DP68GURN8GHJ7',
  lud16: 'ann@wallet.example',
  website: 'https://example.org',
  pronouns: { subject: 'she' },
  bot: false,
};
const tags = [['i', 'github:ann', '9721ce4ee4fceb91c9711ca2a6c9a5ab']];
const LONG_AGO = currentUnixTimestampSeconds() - 100_000;

/** `ann` is somebody who has had another app for years, and now logs in here with the same key. */
const test = base.extend<{ app: OtherApp; signUp: () => Promise<Person> }>({
  app: async ({ peers }, use) => {
    const app = await OtherApp.connect(peers.relayUrl);
    await app.publish({ kind: 0, content: JSON.stringify(known), tags, created_at: LONG_AGO });
    await use(app);
    app.close();
  },
  signUp: async ({ app, operator }, use) =>
    use(async () => {
      const person = await Person.signUp(operator, bytesToHex(app.key));
      onTestFinished(() => person.leaveCircle());
      return person;
    }),
});
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());

/** Another relay, and the same other app there. */
async function startElsewhere({ key }: OtherApp) {
  const { close, relayUrl } = await startPeers();
  const app = await OtherApp.connect(relayUrl, key);
  onTestFinished(async () => {
    app.close();
    await close();
  });
  return { app, relayUrl };
}

test.for<[Partial<Profile>, object]>([
  [{ about: 'Sings' }, { about: 'Sings' }],
  [{ picture: 'https://example.org/2.png' }, { picture: 'https://example.org/2.png' }],
  [{ name: 'Anna' }, { name: 'Anna', display_name: 'Anna' }],
  [{ lnurl: 'a@b.example' }, { lud06: undefined, lud16: 'a@b.example' }],
])(
  'other apps see the change %j and nothing else, though the relay tells it late',
  async ([changes, news], { app, relay, signUp }) => {
    let tell = () => {};
    const isTelling = new Promise<void>((resolve) => {
      tell = resolve;
    });
    relay.toClient = async (frame) => {
      await isTelling;
      return [frame];
    };
    const ann = await signUp();
    await ann.enterCircle(relay.url);
    const change = ann.core.account.profile.updateProfile(changes);
    await eventually(() => expect(ann.core.account.me).toMatchObject(changes));
    tell();
    expect(await change).toMatchObject({ dns: known.nip05, ...changes });
    const { content, ...event } = (await app.readProfile()) ?? {};
    expect(content).toEqual({ ...known, ...news });
    expect(event).toMatchObject({ tags });
  },
);

test('a second relay gets the same profile, and it counts less than the first one', async ({
  app,
  peers,
  signUp,
}) => {
  const ann = await signUp();
  await ann.enterCircle(peers.relayUrl);
  await eventually(() => expect(ann.core.account.me.about).toBe('Sails'));
  const elsewhere = await startElsewhere(app);
  await ann.enterCircle(elsewhere.relayUrl);
  const expected = { content: known, tags, created_at: LONG_AGO - 1 };
  await eventually(async () => expect(await elsewhere.app.readProfile()).toMatchObject(expected));
  await ann.core.account.profile.updateProfile({ about: 'Sings' });
  const { content } = (await elsewhere.app.readProfile()) ?? {};
  expect(content).toEqual({ ...known, about: 'Sings' });
});

test('a relay that takes nothing old is told who somebody is, too', async ({ peers, operator }) => {
  const year = 365 * 86_400;
  const now = currentUnixTimestampSeconds();
  const app = await OtherApp.connect(peers.relayUrl);
  await app.publish({ kind: 0, content: JSON.stringify(known), created_at: now - 4 * year });
  const elsewhere = await startElsewhere(app);
  const strict = await MoodyRelay.start(elsewhere.relayUrl);
  strict.toRelay = (frame, answer) => {
    const [type, event] = frame;
    if (type !== 'EVENT' || event.created_at > now - 3 * year) return frame;
    answer('OK', event.id, false, 'invalid: created_at too early');
    return undefined;
  };
  const ann = await Person.signUp(operator, bytesToHex(app.key));
  onTestFinished(() => ann.leaveCircle());
  await ann.enterCircle(peers.relayUrl);
  await eventually(() => expect(ann.core.account.me.about).toBe('Sails'));
  await ann.enterCircle(strict.url);
  await eventually(async () => {
    const { content, created_at = now } = (await elsewhere.app.readProfile()) ?? {};
    expect(content).toEqual(known);
    expect(created_at).toBeLessThan(now - year);
  });
  app.close();
});

test('nothing is lost that an earlier version has not stored', async ({ app, peers, signUp }) => {
  const ann = await signUp();
  await ann.enterCircle(peers.relayUrl);
  const { account } = ann.core;
  await eventually(() => expect(account.me.about).toBe('Sails'));
  await account.syncMe({ publishedProfile: undefined });
  await account.profile.updateProfile({ about: 'Sings' });
  expect((await app.readProfile())?.content).toEqual({ ...known, about: 'Sings' });
});

test('a refused change is said to be refused, and goes out once it can', async ({
  app,
  relay,
  signUp,
}) => {
  const ann = await signUp();
  await ann.enterCircle(relay.url);
  const refusing = vi.fn((frame: unknown[], answer: (...frame: unknown[]) => void) => {
    const [type, event] = frame as [string, { id: string; kind: number }];
    if (type !== 'EVENT' || event.kind !== 0) return frame;
    answer('OK', event.id, false, 'invalid: created_at too late');
    return undefined;
  });
  relay.toRelay = refusing;
  const save = () => ann.core.account.profile.updateProfile({ about: 'Sings' });
  await expect(save()).rejects.toThrow('created_at too late');
  expect(ann.core.account.me).toMatchObject({ about: 'Sings', lastUpdatedTime: LONG_AGO });
  relay.toRelay = (frame) => frame;
  ann.core.circle.connect.resetConnection();
  await eventually(async () =>
    expect((await app.readProfile())?.content).toEqual({ ...known, about: 'Sings' }),
  );
});

test('a public relay is asked by itself where people are public, and else after a tap', async ({
  app,
  operator,
  peers,
}) => {
  const elsewhere = await startElsewhere(app);
  const enter = async (presetRelays: Record<string, string>) => {
    const person = await Person.signUp({ ...operator, presetRelays }, bytesToHex(app.key));
    onTestFinished(() => person.leaveCircle());
    const calling = vi.spyOn(person.client.host.connections, 'openSocket');
    await person.enterCircle(elsewhere.relayUrl);
    const { published } = person.core.account.profile;
    await published.publishRest();
    return { called: calling.mock.calls.map(([url]) => url), person, published };
  };
  const hidden = await enter({});
  expect(hidden.called).toEqual([elsewhere.relayUrl]);
  expect(await hidden.published.isUnknown()).toBe(true);
  expect(await elsewhere.app.readProfile()).toBeUndefined();

  const open = await enter({ other: elsewhere.relayUrl });
  expect(open.called).toContain(peers.relayUrl);
  expect(await open.published.isUnknown()).toBe(false);
  expect(await elsewhere.app.readProfile()).toMatchObject({
    content: known,
    created_at: LONG_AGO - 1,
  });
});
