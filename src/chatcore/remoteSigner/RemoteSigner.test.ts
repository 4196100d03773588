import { generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { sign, TestClient } from '../../../dev/relay/TestClient.ts';
import { type Peers, startPeers } from '../../../dev/startPeers.ts';
import { meet, nobody, readsIn, say, startGroup } from '../../../tests/clients/groups.ts';
import { newDevice } from '../../../tests/clients/newDevice.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { MoodyRelay } from '../../../tests/support/MoodyRelay.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { OtherApp } from '../../../tests/support/OtherApp.ts';
import { SignerElsewhere } from '../../../tests/support/SignerElsewhere.ts';
import { Client } from '../../app/Client.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { withResolvers } from '../../platform/threads/withResolvers.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type LoginOptions, RemoteSigner } from './RemoteSigner.ts';
import type { SignerNeeds } from './RemoteSignerSession.ts';

const ann = await newSigner();
let peers: Peers;
let elsewhere: SignerElsewhere;
let client: Client;
let needs: SignerNeeds;

beforeEach(async () => {
  peers = await startPeers();
  elsewhere = await SignerElsewhere.start(peers.relayUrl, ann);
  client = new Client(newDevice(), localOperator(peers));
  needs = { ...client.needs, signerPage: new ValueNotifier<string | undefined>(undefined) };
});
afterEach(async () => {
  vi.useRealTimers();
  await peers.close();
});

function logIn({
  relayUrl = peers.relayUrl,
  ...options
}: LoginOptions & { relayUrl?: string } = {}): Promise<RemoteSigner> {
  const uri = elsewhere.uri.replace(peers.relayUrl, relayUrl);
  const access = { uri, clientPrivateKey: generate64RandomHexChars() };
  return RemoteSigner.loginWithNip46URI(access, needs, options);
}

/** What a signer answers that wants people to approve a request on a web page. */
function asksForPage(error: string) {
  return { result: 'auth_url', error };
}

/** Lets people take their time, and tests none. */
function holdClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
}

test('whoever keeps their key elsewhere signs and reads like everybody else', async () => {
  const signer = await logIn();
  expect(signer.publicKey).toBe(ann.publicKey);
  const event = await Event.from({ kind: 1, content: 'Hi' }, signer);
  expect(event).toMatchObject({ pubkey: ann.publicKey, content: 'Hi' });
  for (const cipher of ['Nip04', 'Nip44'] as const) {
    const payload = await signer[`encrypt${cipher}`]('text', ann.publicKey);
    expect(await signer[`decrypt${cipher}`](payload, ann.publicKey)).toBe('text');
  }
  await signer.close();
});

test('it stays connected while the user moves from circle to circle', async () => {
  const { login } = client;
  expect(await login.loginWithNostrConnect(elsewhere.uri)).toBe(true);
  for (const relayUrl of [peers.relayUrl, `${peers.relayUrl}/?other`]) {
    await login.joinCircle(relayUrl);
    const profile = await login.state.value.core?.account.profile.updateProfile({ name: 'Ann' });
    expect(profile).toMatchObject({ name: 'Ann' });
  }
  expect(elsewhere.heard.filter((method) => method === 'connect')).toHaveLength(1);
  await login.logoutAccount();
});

test('nobody is asked about each event that they write', async () => {
  const operator = localOperator(peers);
  const [owner, friend] = [await Person.signUp(operator), await Person.signUp(operator)];
  expect(await owner.client.login.loginWithNostrConnect(elsewhere.uri)).toBe(true);
  for (const person of [owner, friend]) await person.enterCircle(peers.relayUrl);
  const group = await startGroup(owner, [friend]);
  await say(owner, group, 'Hello');
  await readsIn(friend, group, ['Hello']);
  const { core } = owner;
  const [message] = await core.messages.loadMessagesFromDB({ groupId: group.privateGroupId });
  const { messageId = '' } = message ?? {};
  await core.groups.chat.deleteMLSGroupMessages([messageId], group, true);
  await core.account.profile.updateProfile({ name: 'Ann' });
  expect(elsewhere.heard).toContain('sign_event');
  expect(elsewhere.confirmed).toEqual([]);
  for (const person of [owner, friend]) await person.leaveCircle();
});

test.for([
  ['the secret', { result: 'once' }, 0],
  ['a refusal', { error: 'already known' }, 0],
  ['nothing', 'nothing', 10_000],
] as const)('a greeting may be answered by %s', async ([, answer, wait]) => {
  elsewhere.answers = { connect: answer };
  holdClock();
  const login = logIn();
  await vi.waitFor(() => expect(elsewhere.heard).toContain('connect'), 10_000);
  await vi.advanceTimersByTimeAsync(wait);
  const signer = await login;
  expect(signer.publicKey).toBe(ann.publicKey);
  await signer.close();
});

test('a login waits for somebody who approves it a minute later', async () => {
  let approve = (_answer: { result: string }) => {};
  elsewhere.answers = {
    connect: new Promise((resolve) => {
      approve = resolve;
    }),
  };
  holdClock();
  const login = logIn();
  await vi.waitFor(() => expect(elsewhere.heard).toContain('connect'), 10_000);
  await vi.advanceTimersByTimeAsync(60_000);
  approve({ result: 'ack' });
  const signer = await login;
  expect(signer.publicKey).toBe(ann.publicKey);
  await signer.close();
});

test('a known account is there at once, and what it signs waits for the connection', async () => {
  const { promise: network, resolve: connect } = withResolvers();
  const { openSocket } = needs;
  needs = { ...needs, openSocket: (url) => network.then(() => openSocket(url)) };
  const signer = await logIn({ publicKey: ann.publicKey });
  const event = Event.from({ kind: 1 }, signer);
  expect(signer.status.value).toBe('connecting');
  connect();
  expect(await event).toMatchObject({ pubkey: ann.publicKey });
  expect(signer.status.value).toBe('connected');
  await signer.close();
});

test('whoever comes back to the app signs at once, also when the connection has died meanwhile', async () => {
  const sockets: WebSocket[] = [];
  const { openSocket } = needs;
  needs = {
    ...needs,
    openSocket: async (url) => {
      const socket = await openSocket(url);
      sockets.push(socket);
      return socket;
    },
  };
  const signer = await logIn();
  for (const socket of sockets) socket.send = () => {};
  const event = Event.from({ kind: 1 }, signer);
  await signer.checkAndReconnectIfNeeded();
  expect(await event).toMatchObject({ pubkey: ann.publicKey });
  await signer.close();
});

test.for([
  ['nothing', 'nothing', 'waitingForSigning', undefined],
  ['to open a page', asksForPage('https://a.example'), 'connected', 'https://a.example'],
  ['to open a page that others can read', asksForPage('http://a'), 'waitingForSigning', undefined],
] as const)(
  'somebody who never approves, while the signer says %s',
  async ([, answer, status, page]) => {
    const signer = await logIn();
    elsewhere.answers = { sign_event: answer };
    holdClock();
    const event = expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('does not answer');
    await vi.waitFor(() => expect(elsewhere.heard).toContain('sign_event'), 10_000);
    await vi.advanceTimersByTimeAsync(5000);
    await vi.waitFor(() => expect(needs.signerPage.value).toBe(page), 10_000);
    expect(signer.status.value).toBe(status);
    await vi.advanceTimersByTimeAsync(120_000);
    await event;
    expect(needs.signerPage.value).toBeUndefined();
    await signer.close();
  },
);

test('what a signer says about a request that was given up changes nothing', async () => {
  const signer = await logIn();
  const { promise: isLate, resolve: answer } = withResolvers();
  elsewhere.answers = { nip44_encrypt: isLate.then(() => asksForPage('https://a.example')) };
  holdClock();
  const text = expect(signer.encryptNip44('text', ann.publicKey)).rejects.toThrow('not answer');
  await vi.waitFor(() => expect(elsewhere.heard).toContain('nip44_encrypt'), 10_000);
  await vi.advanceTimersByTimeAsync(30_000);
  await text;
  answer();
  elsewhere.answers = {};
  await signer.encryptNip04('text', ann.publicKey);
  expect(signer.status.value).toBe('connected');
  expect(needs.signerPage.value).toBeUndefined();
  await signer.close();
});

test('a relay that ends the subscription is asked again', async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  let end = () => {};
  relay.toRelay = (frame, answer) => {
    const [type, id] = frame;
    if (type === 'REQ') end = () => answer('CLOSED', id, 'error: too busy');
    return frame;
  };
  const signer = await logIn({ relayUrl: relay.url });
  end();
  expect(await Event.from({ kind: 1 }, signer)).toMatchObject({ pubkey: ann.publicKey });
  await signer.close();
});

test('a relay has one subscription, however often the connection is lost', async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  const asked: string[] = [];
  relay.toRelay = (frame) => {
    if (frame[0] === 'REQ') asked.push(frame[1]);
    return frame;
  };
  const signer = await logIn({ relayUrl: relay.url });
  holdClock();
  for (let connections = 2; connections <= 3; connections++) {
    signer.resetConnection();
    await vi.waitFor(() => expect(asked).toHaveLength(connections), 10_000);
    await vi.advanceTimersByTimeAsync(5000);
    await signer.encryptNip44('text', ann.publicKey);
    expect(asked).toHaveLength(connections);
  }
  await signer.close();
});

test('people hear that their clock is wrong, until their signer answers again', async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  const signer = await logIn({ relayUrl: relay.url });
  relay.toRelay = (frame, answer) => {
    const [type, event] = frame;
    if (type !== 'EVENT') return frame;
    answer('OK', event.id, false, 'invalid: ephemeral event expired');
    return undefined;
  };
  const isRefused = expect.objectContaining({ name: 'WrongClockError' });
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow(isRefused);
  expect(signer.status.value).toBe('wrongClock');
  relay.toRelay = (frame) => frame;
  await Event.from({ kind: 1 }, signer);
  expect(signer.status.value).toBe('connected');
  await signer.close();
});

test('a busy relay gets a request again', async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  const signer = await logIn({ relayUrl: relay.url });
  relay.toRelay = (frame, answer) => {
    const [type, event] = frame;
    if (type !== 'EVENT') return frame;
    relay.toRelay = (next) => next;
    answer('OK', event.id, false, 'rate-limited: slow down');
    return undefined;
  };
  expect(await Event.from({ kind: 1 }, signer)).toMatchObject({ pubkey: ann.publicKey });
  await signer.close();
});

test('nobody waits for the answer to a request that the relay refuses', async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  const signer = await logIn({ relayUrl: relay.url });
  relay.toRelay = (frame, answer) => {
    const [type, event] = frame;
    if (type !== 'EVENT') return frame;
    answer('OK', event.id, false, 'blocked: not here');
    return undefined;
  };
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('blocked: not here');
  await signer.close();
});

test('old messages hold up neither what somebody writes nor their next invitation', async () => {
  const operator = localOperator(peers);
  const [owner, friend] = [await Person.signUp(operator), await Person.signUp(operator)];
  const eve = await OtherApp.connect(peers.relayUrl);
  for (let i = 1; i <= 60; i++) await eve.write([ann.publicKey], `Old ${i}`);
  eve.close();
  elsewhere.delay = 50;
  expect(await owner.client.login.loginWithNostrConnect(elsewhere.uri)).toBe(true);
  for (const person of [owner, friend]) await person.enterCircle(peers.relayUrl);
  const { heard } = elsewhere;
  await vi.waitFor(() => expect(heard).toContain('nip44_decrypt'), 10_000);

  const before = heard.length;
  await Event.from({ kind: 1 }, owner.signer);
  expect(heard.length - before).toBeLessThan(10);
  await meet(owner, friend);
  const members = [friend, owner].map(({ signer }) => signer.publicKey);
  await friend.core.groups.createMLSGroup(
    { name: 'Trip', members, admins: members.slice(0, 1) },
    nobody,
  );
  const invitedAt = heard.length;
  await vi.waitFor(() => expect(owner.core.groups.groups.size).toBe(1), 20_000);
  // A signer that takes a second for each of them is done within a minute.
  expect(heard.length - invitedAt).toBeLessThan(50);
  for (const person of [owner, friend]) await person.leaveCircle();
});

test('what somebody else has signed does not count', async () => {
  const signer = await logIn();
  const event = Event.toJson(await Event.from({ kind: 1 }, await newSigner()));
  elsewhere.answers = { sign_event: { result: JSON.stringify(event) } };
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('somebody else');
  await signer.close();
});

test.for(['', 'text'])('whoever gets back "%s" has no encrypted text', async (result) => {
  const signer = await logIn();
  elsewhere.answers = { nip44_encrypt: { result }, nip04_decrypt: { result } };
  for (const convert of ['encryptNip44', 'decryptNip04'] as const) {
    const mayPass = expect.objectContaining({ name: 'Error' });
    await expect(signer[convert]('text', ann.publicKey)).rejects.toThrow(mayPass);
  }
  await signer.close();
});

test('a refusal is final only from a signer that knows us', async () => {
  elsewhere.answers = { connect: { error: 'unknown' }, nip44_decrypt: { error: 'unknown' } };
  const signer = await logIn({ publicKey: ann.publicKey });
  const read = () => signer.decryptNip44('payload', ann.publicKey).catch(({ name }) => name);
  expect(await read()).toBe('RefusedBySignerError');
  await signer.encryptNip44('text', ann.publicKey);
  expect(await read()).toBe('Unreadable');
  await signer.close();
});

test("on the signer's relay nobody else is listened to: the key that we have there is known to all", async () => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  let ourKey = '';
  const heard = new Set<string>();
  relay.toRelay = (frame) => {
    if (frame[0] === 'REQ') ourKey = frame[2]['#p'][0];
    return frame;
  };
  relay.toClient = (frame) => {
    if (frame[0] === 'EVENT') heard.add(frame[2].pubkey);
    return [frame];
  };
  const signer = await logIn({ relayUrl: relay.url });
  const stranger = await TestClient.connect(peers.relayUrl);
  await stranger.publish(sign(generateSecretKey(), 24133, [['p', ourKey]], 'rubbish'));
  await signer.encryptNip44('text', ann.publicKey);
  expect([...heard]).toEqual([getPublicKey(elsewhere.voice)]);
  await signer.close();
});

test('nobody else can answer, and nothing is signed after logout', async () => {
  const signer = await logIn();
  const { voice } = elsewhere;
  elsewhere.voice = generateSecretKey();
  const event = Event.from({ kind: 1 }, signer);
  const refusal = expect(event).rejects.toThrow('logged out');
  await vi.waitFor(() => expect(elsewhere.heard).toContain('sign_event'), 10_000);
  elsewhere.voice = voice;
  await signer.encryptNip44('text', ann.publicKey);
  await signer.close();
  await refusal;
  await expect(Event.from({ kind: 1 }, signer)).rejects.toThrow('logged out');
});
