import { afterEach, expect, onTestFinished, vi } from 'vitest';
import { localOperator } from '../../../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../../../dev/startPeers.ts';
import { test } from '../../../../tests/clients/clients.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { Connect } from '../../../chatcore/common/network/Connect.ts';
import { Event } from '../../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../../nostr/Keychain.ts';

const photo = (content: string) => new File([content], `${content}.png`, { type: 'image/png' });

afterEach(() => void vi.restoreAllMocks());

async function newPerson(peers: Peers, privateKey?: string): Promise<Person> {
  const person = await Person.signUp(localOperator(peers), privateKey);
  onTestFinished(() => person.leaveCircle());
  return person;
}

/** Somebody who has just said who they are, and is in no circle yet. */
async function newAnn(peers: Peers): Promise<Person> {
  const ann = await newPerson(peers);
  const { login, ownProfile } = ann.client;
  await ownProfile.keep(login.currentPubkey, {
    name: 'Ann',
    picture: photo('young'),
    link: '',
    time: 0,
  });
  return ann;
}

/** Starts the relay of another plain circle. */
async function newRelay(): Promise<string> {
  const { close, relayUrl } = await startPeers();
  onTestFinished(close);
  return relayUrl;
}

/** What others see of somebody, with the content of the picture. */
async function seen(by: Person, of: Person): Promise<string[]> {
  const user = await by.core.account.profile.reloadProfileFromRelay(of.signer.publicKey);
  const { name = '', picture = '' } = user ?? {};
  const read = (file: Blob) => file.text();
  const { pictures } = by.client.filesOf(by.core);
  return [name, picture && (await pictures.open({ url: picture }, read))];
}

const published = (sending: { mock: { calls: [Event, ...unknown[]][] } }) =>
  sending.mock.calls.flatMap(([{ kind, content }]) => (kind === 0 ? [JSON.parse(content)] : []));

test('people are known in each new circle by what they last said about themselves', async ({
  peers,
  bob,
}) => {
  const sending = vi.spyOn(Connect.prototype, 'sendEvent');
  const ann = await newAnn(peers);
  const [friends, work, village] = [peers.relayUrl, await newRelay(), await newRelay()];
  const enterBoth = async (relay: string) => {
    for (const person of [ann, bob]) await person.enterCircle(relay);
  };
  const enterHosted = async (name: string) => {
    const { invitationCode } = peers.tenants.create(name);
    for (const person of [ann, bob]) await person.acceptInvitation(invitationCode);
  };
  const change = async (changes: { name?: string; picture?: string }) =>
    expect(await ann.core.account.profile.updateProfile(changes)).toBeDefined();
  const bobSees = (...profile: string[]) => expect.poll(() => seen(bob, ann)).toEqual(profile);

  await enterBoth(friends);
  await bobSees('Ann', 'young');
  await enterBoth(work);
  await bobSees('Ann', 'young');
  await change({ name: 'Dr. Ann' });
  await change({ picture: await ann.client.filesOf(ann.core).uploadPicture(photo('old')) });
  await enterHosted('family');
  await bobSees('Dr. Ann', 'old');
  expect(ann.core.account.me.picture).toMatch(/^s3:/);
  await enterHosted('choir');
  await bobSees('Dr. Ann', 'old');
  await change({ picture: '' });
  await enterBoth(village);
  await bobSees('Dr. Ann', '');
  await enterBoth(friends);
  await bobSees('Ann', 'young');

  // A photo that everybody can load stays where it is.
  expect(published(sending)).toHaveLength(2 + 1 + 2 + 2 + 2 + 1 + 1);
});

test('a name does not wait for its picture, which comes when that can be', async ({
  peers,
  bob,
}) => {
  const ann = await newAnn(peers);
  const failing = vi.spyOn(ann.client.host.connections, 'httpUpload');
  failing.mockRejectedValue(new TypeError('Failed to fetch'));
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  await ann.enterCircle(peers.relayUrl);
  await expect.poll(() => seen(bob, ann)).toEqual(['Ann', '']);
  await expect.poll(() => failing.mock.calls.length).toBeGreaterThan(0);
  await ann.core.account.profile.updateProfile({ name: 'Annie' });
  failing.mockRestore();
  expect(await ann.restartApp()).toBe(true);
  await expect.poll(() => seen(bob, ann)).toEqual(['Annie', 'young']);
});

test('a relay that is busy at first gets name and picture soon after', async ({
  peers,
  bob,
  relay,
}) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const ann = await newAnn(peers);
  relay.be('busy');
  await ann.enterCircle(relay.url);
  // The relay has refused something by then.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  relay.be('calm');
  await expect.poll(() => seen(bob, ann), { timeout: 20_000 }).toEqual(['Ann', 'young']);
});

test('what people say about themselves without a connection arrives later, with their picture', async ({
  peers,
}) => {
  const ann = await newAnn(peers);
  const bob = await newPerson(peers);
  const work = await startPeers();
  onTestFinished(work.close);
  const connecting = vi.spyOn(ann.client.host.connections, 'openSocket');
  connecting.mockImplementation(() => {
    throw new Error('Offline');
  });
  vi.spyOn(console, 'error').mockReturnValue();
  await ann.client.login.joinCircle(work.relayUrl);
  await expect.poll(() => ann.client.loginUser.name.value).toBe('Ann');
  const change = ann.core.account.profile.updateProfile({ about: 'Sings' });
  connecting.mockRestore();
  await bob.enterCircle(work.relayUrl);
  ann.core.circle.connect.resetConnection();
  await change;
  await expect.poll(() => seen(bob, ann)).toEqual(['Ann', 'young']);
  expect(bob.core.account.getUserNotifier(ann.signer.publicKey).value.about).toBe('Sings');
});

test('whoever logs in with a key takes their name along from the first circle', async ({
  peers,
  bob,
}) => {
  const key = generate64RandomHexChars();
  const first = await newPerson(peers, key);
  await first.enterCircle(peers.relayUrl);
  const { profile } = first.core.account;
  const picture = await first.client.filesOf(first.core).uploadPicture(photo('young'));
  await profile.updateProfile({ name: 'Ann', picture });

  const devices = [await newPerson(peers, key), await newPerson(peers, key)];
  const sending = vi.spyOn(Connect.prototype, 'sendEvent');
  const work = await newRelay();
  for (const { client } of devices) {
    await client.login.joinCircle(peers.relayUrl);
    await expect.poll(() => client.loginUser.name.value).toBe('Ann');
  }
  await Promise.all([...devices, bob].map((person) => person.enterCircle(work)));
  for (const device of [...devices, bob])
    await expect.poll(() => seen(device, first)).toEqual(['Ann', 'young']);
  expect(published(sending).every(({ name }) => name === 'Ann')).toBe(true);
});

test('a profile that is there stays, however late the relay tells of it', async ({ peers }) => {
  const ann = await newAnn(peers);
  const there = await Event.from({ kind: 0, content: '{"name":"Dr. Ann"}' }, ann.signer);
  const asked: (() => void)[] = [];
  let isLate = true;
  const relay = await ScriptedRelay.start((say, type, id, filter) => {
    if (type !== 'REQ') return;
    const answer = () => {
      if (filter.kinds?.includes(0)) say('EVENT', id, Event.toJson(there));
      say('EOSE', id);
    };
    if (isLate && filter.kinds?.includes(0)) asked.push(answer);
    else answer();
  });
  vi.spyOn(console, 'error').mockReturnValue();
  await ann.enterCircle(relay.url);
  const { loginUser, ownProfile } = ann.client;
  await expect.poll(() => loginUser.name.value).toBe('Ann');
  await expect.poll(() => asked.length).toBeGreaterThan(1);
  for (const caller of relay.callers) caller.terminate();
  const before = asked.length;
  await expect.poll(() => asked.length).toBeGreaterThan(before + 1);
  isLate = false;
  for (const answer of asked.slice(before)) answer();
  // The profile is kept last: once it is there, nothing else is under way.
  const said = () => ownProfile.read(ann.signer.publicKey);
  await expect.poll(said).toMatchObject({ name: 'Dr. Ann', link: '' });
  expect(loginUser.name.value).toBe('Dr. Ann');
  expect(relay.heardOf('EVENT').filter((event) => (event as Event).kind === 0)).toEqual([]);
});

test('what was kept and lost is taken from the circle again', async ({ peers, bob }) => {
  const ann = await newAnn(peers);
  const { host, paths } = ann.client;
  await ann.enterCircle(peers.relayUrl);
  await expect.poll(() => seen(bob, ann)).toEqual(['Ann', 'young']);
  vi.spyOn(console, 'error').mockReturnValue();
  await host.files.write(`${paths.getProfilePath(ann.signer.publicKey)}/profile.json`, new Blob());
  expect(await ann.restartApp()).toBe(true);
  const work = await newRelay();
  for (const person of [ann, bob]) await person.enterCircle(work);
  await expect.poll(() => seen(bob, ann)).toEqual(['Ann', 'young']);
});

test('a picture is uploaded once, also when the connection is lost meanwhile', async ({
  peers,
  bob,
  relay,
}) => {
  const ann = await newAnn(peers);
  vi.spyOn(console, 'error').mockReturnValue();
  const uploading = vi.spyOn(ann.client.host.connections, 'httpUpload');
  let isLost = false;
  relay.toRelay = (frame) => {
    const isQuestion = frame[0] === 'REQ' && frame[2].kinds?.includes(0);
    if (!isQuestion || !uploading.mock.settledResults.length || isLost) return frame;
    isLost = true;
    ann.core.circle.connect.resetConnection();
  };
  await ann.enterCircle(relay.url);
  await expect.poll(() => seen(bob, ann)).toEqual(['Ann', 'young']);
  expect(isLost).toBe(true);
  expect(uploading).toHaveBeenCalledTimes(1);
});

test('a name that was kept while the clock was ahead does not outlive the next one', async ({
  peers,
  bob,
}) => {
  const ann = await newAnn(peers);
  await ann.enterCircle(peers.relayUrl);
  const { ownProfile } = ann.client;
  const { pubKey } = ann.core.account.me;
  const say = async (name: string) => {
    await ann.core.account.profile.updateProfile({ name });
    await expect.poll(async () => (await ownProfile.read(pubKey)).name).toBe(name);
  };
  await say('Dr. Ann');
  const kept = await ownProfile.read(pubKey);
  await ownProfile.keep(pubKey, { ...kept, time: kept.time + 86_400 });
  await say('Anna');
  const work = await newRelay();
  for (const person of [ann, bob]) await person.enterCircle(work);
  await expect.poll(async () => (await seen(bob, ann))[0]).toBe('Anna');
});

test('a relay that keeps no profiles is told once', async ({ peers, relay }) => {
  const ann = await newAnn(peers);
  const told: Event[] = [];
  relay.toRelay = (frame, answer) => {
    const [type, event] = frame;
    if (type !== 'EVENT' || event.kind !== 0) return frame;
    told.push(event);
    answer('OK', event.id, true, '');
  };
  await ann.enterCircle(relay.url);
  await expect.poll(() => told.length).toBe(2); // the name, and then the picture
  const { account, circle } = ann.core;
  const asking = vi.spyOn(account.profile.published, 'publishRest');
  for (let i = 1; i <= 3; i++) {
    circle.connect.resetConnection();
    await expect.poll(() => asking.mock.settledResults.length).toBe(i);
  }
  expect(told).toHaveLength(2);
});

test('nothing of it stays after the logout', async ({ peers }) => {
  const ann = await newAnn(peers);
  const { host, login, ownProfile } = ann.client;
  const { currentPubkey } = login;
  await ann.enterCircle(peers.relayUrl);
  expect((await ownProfile.read(currentPubkey)).name).toBe('Ann');
  await login.logoutAccount();
  expect((await host.files.list(`accounts/${currentPubkey}`)).folders).not.toContain('profile');
  expect((await ownProfile.read(currentPubkey)).name).toBe('');
});
