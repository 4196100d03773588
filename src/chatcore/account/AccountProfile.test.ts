import { describe, expect, onTestFinished, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { startPeers } from '../../../dev/startPeers.ts';
import { test } from '../../../tests/clients/clients.ts';
import { add, meet, startGroup } from '../../../tests/clients/groups.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { ScriptedRelay } from '../../../tests/support/ScriptedRelay.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import type { UserDBISAR } from './UserDBISAR.ts';

const NOBODY = 'ab'.repeat(32);

test('a profile reaches whoever meets its owner', async ({ ann, bob }) => {
  const profile = { name: 'Bob', about: 'Sails', lnurl: 'bob@example.org' };
  expect(await bob.core.account.profile.updateProfile(profile)).toMatchObject(profile);
  const { account } = ann.core;
  await account.getUserInfo(bob.signer.publicKey);
  const notifier = account.getUserNotifier(bob.signer.publicKey);
  await vi.waitFor(() => expect(notifier.value).toMatchObject(profile), 10_000);
});

test('whoever shares a chat sees new names by themselves', async ({ ann, bob, cid }) => {
  const names = ({ core }: Person) =>
    [bob, cid].map(({ signer }) => core.account.getUserNotifier(signer.publicKey).value.name);
  const group = await startGroup(ann, [bob]);
  await bob.core.account.profile.updateProfile({ name: 'Bob' });
  await vi.waitFor(() => expect(names(ann)[0]).toBe('Bob'), 10_000);
  await bob.core.account.profile.updateProfile({ name: 'Robert' });
  await vi.waitFor(() => expect(names(ann)[0]).toBe('Robert'), 10_000);
  await meet(ann, cid);
  await add(ann, group, cid);
  await cid.core.account.profile.updateProfile({ name: 'Cid' });
  await vi.waitFor(() => expect(names(ann)).toEqual(['Robert', 'Cid']), 10_000);
  await cid.core.account.profile.updateProfile({ name: 'Sidney' });
  await vi.waitFor(() => expect(names(bob)[1]).toBe('Sidney'), 10_000);
});

test('a change leaves alone what another device of the same person has changed', async ({
  peers,
}) => {
  const key = generate64RandomHexChars();
  const enter = async () => {
    const device = await Person.signUp(localOperator(peers), key);
    await device.enterCircle(peers.relayUrl);
    onTestFinished(() => device.leaveCircle());
    return device.core.account;
  };
  const [phone, tablet] = [await enter(), await enter()];
  await phone.profile.updateProfile({ name: 'Ann' });
  await expect.poll(() => tablet.me.name).toBe('Ann');
  await tablet.profile.updateProfile({ about: 'Sings' });
  await expect.poll(() => phone.me.about).toBe('Sings');
  expect(phone.me.name).toBe('Ann');
});

test('a change counts, also after one from a device whose clock is ahead', async ({ ann, bob }) => {
  const { account, circle } = ann.core;
  const createdAt = currentUnixTimestampSeconds() + 600;
  const last = await Event.from({ kind: 0, createdAt, content: '{"name":"Last"}' }, circle.signer);
  await circle.connect.waitForRelayConnection({ relay: circle.relay });
  await circle.connect.sendEvent(last);
  await account.profile.reloadProfileFromRelay(ann.signer.publicKey);
  expect(account.me.name).toBe('Last');
  for (const name of ['New', 'Newer', 'Newest']) await account.profile.updateProfile({ name });
  const seen = await bob.core.account.profile.reloadProfileFromRelay(ann.signer.publicKey);
  expect(seen?.name).toBe('Newest');
});

test('everybody is found on a relay that tells of ten at a time', async () => {
  const peers = await startPeers({ mostEvents: 10 });
  const ann = await Person.signUp(localOperator(peers));
  await ann.enterCircle(peers.relayUrl);
  const { account, circle } = ann.core;
  const people = await Promise.all(Array.from({ length: 25 }, () => newSigner()));
  await circle.connect.waitForRelayConnection({ relay: peers.relayUrl });
  for (const person of people) {
    await circle.connect.sendEvent(await Event.from({ kind: 0, content: '{"name":"x"}' }, person));
  }
  const keys = people.map(({ publicKey }) => publicKey);
  const told = vi.fn();
  for (const key of [...keys, NOBODY]) {
    account.getUserNotifier(key).subscribe(() => told(account.getUserNotifier(key).value.name));
  }
  await account.getUserInfos([...keys, NOBODY]);
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(25), 10_000);
  expect(new Set(told.mock.calls.flat())).toEqual(new Set(['x']));
  await ann.leaveCircle();
  await peers.close();
});

test('nobody changes who was not asked for', async ({ ann }) => {
  const [bob, eve] = [await newSigner(), await newSigner()];
  const profile = { kind: 0, content: '{"name":"x"}' };
  const events = [await Event.from(profile, eve), await Event.from(profile, bob)];
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type !== 'REQ') return;
    for (const event of events) say('EVENT', id, Event.toJson(event));
    say('EOSE', id);
  });
  const { account, circle } = ann.core;
  await circle.connect.connectRelays([relay.url], RelayKind.temp);
  const found = await account.profile.reloadProfileFromRelay(bob.publicKey, [relay.url]);
  expect(found).toMatchObject({ name: 'x' });
  expect(account.userCache.has(eve.publicKey)).toBe(false);
});

test('nobody waits for ever for a relay that never ends its answer', async ({ ann }) => {
  const bob = await newSigner();
  const profile = Event.toJson(await Event.from({ kind: 0, createdAt: 1, content: '{}' }, bob));
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type !== 'REQ') return;
    const timer = setInterval(() => say('EVENT', id, profile), 1000);
    onTestFinished(() => clearInterval(timer));
  });
  const { account, circle } = ann.core;
  expect(await account.profile.reloadProfileFromElsewhere(bob.publicKey, relay.url)).toBe(false);
  expect(circle.connect.webSockets.has(relay.url)).toBe(false);
});

describe('events of the signed-in user', () => {
  const p = ['p', 'bob'];
  const e = ['e', 'id'];
  const group = ['group', 'g', 'wss://r'];

  test.for<[Partial<Event>, Partial<UserDBISAR>]>([
    [
      { kind: 3, tags: [p] },
      { followingList: ['bob'], lastFollowingListUpdatedTime: 100 },
    ],
    [
      { kind: 10000, tags: [p, e, ['t', 'h'], ['word', 'w']] },
      {
        blockedList: ['eve', 'bob'],
        blockedThreads: ['id'],
        blockedHashTags: ['h'],
        blockedWords: ['w'],
      },
    ],
    [
      {
        kind: 10002,
        tags: [
          ['r', 'a'],
          ['r', 'b', 'read'],
          ['r', 'c', 'write'],
        ],
      },
      { inboxRelayList: ['a', 'b'], outboxRelayList: ['a', 'c'] },
    ],
    [{ kind: 10005, tags: [e] }, { channelsList: ['id'] }],
    [{ kind: 10009, tags: [group, ['group', 'h']] }, { relayGroupsList: ["wss://r'g", "'h"] }],
    [{ kind: 10050, tags: [['relay', 'r']] }, { dmRelayList: ['r'] }],
    [{ kind: 30001, tags: [['d', 'Chat-Channels'], e] }, { channelsList: ['id'] }],
    [
      { kind: 30003, tags: [['d', 'Chat-Groups'], e] },
      { groupsList: [], lastGroupsListUpdatedTime: 100 },
    ],
    [
      { kind: 30003, tags: [['d', 'Other'], e] },
      { groupsList: [], lastGroupsListUpdatedTime: 0 },
    ],
    [
      { kind: 3, tags: [p, ['p']] },
      { followingList: [], lastFollowingListUpdatedTime: 0 },
    ],
    [
      { kind: 10009, tags: [group], content: 'no cipher text' },
      { relayGroupsList: [], lastRelayGroupsListUpdatedTime: 0 },
    ],
  ])('%j', async ([draft, changes], { ann }) => {
    const { account, circle } = ann.core;
    await account.syncMe({ blockedList: ['eve'] });
    const event = await Event.from({ kind: 0, createdAt: 100, ...draft }, circle.signer);
    await account.profile.handleEvent(event).catch(() => {});
    expect(account.me).toMatchObject(changes);
  });
});

test.for([
  ['{"name":"","display_name":"D","username":"U"}', { name: 'D', otherField: '{}' }],
  ['{"lnurl":"null","lud06":"","lud16":"a@b"}', { lnurl: 'a@b' }],
  ['{"name":7,"about":null,"picture":{}}', { name: '7', about: '', picture: '' }],
  ['{"bot":true,"__proto__":{"a":1}}', { otherField: '{"bot":true,"__proto__":{"a":1}}' }],
  ['{}', { name: expect.stringMatching(/^npub1.:/), lastUpdatedTime: 100 }],
  ['[1]', { name: 'Known', lastUpdatedTime: 0 }],
  ['', { name: 'Known', lastUpdatedTime: 0 }],
] as const)('reads the profile %s', async ([content, changes], { ann }) => {
  const { account, circle } = ann.core;
  await account.syncMe({ name: 'Known' });
  const event = await Event.from({ kind: 0, createdAt: 100, content }, circle.signer);
  await account.profile.handleEvent(event);
  expect(account.me).toMatchObject(changes);
});

test('nobody fills the memory of others with a long profile', async ({ ann, bob }) => {
  const { account } = ann.core;
  const write = async (createdAt: number, about: string) => {
    const content = JSON.stringify({ name: `Bob ${createdAt}`, about, more: about });
    await account.profile.handleEvent(
      await Event.from({ kind: 0, createdAt, content }, bob.signer),
    );
    return account.getUserInfo(bob.signer.publicKey);
  };
  const time = currentUnixTimestampSeconds() + 60;
  expect(await write(time, 'Sings')).toMatchObject({ about: 'Sings' });
  const long = await write(time + 1, 'x'.repeat(30_000));
  expect(long?.name).toBe(`Bob ${time + 1}`);
  expect(JSON.stringify(long).length).toBeLessThan(2000);
});

test('an old profile changes nothing', async ({ ann }) => {
  const { account, circle } = ann.core;
  const me = await account.syncMe({ name: 'Ann', lastUpdatedTime: 100 });
  const copy = { kind: 0, createdAt: 100, content: '{"name":"Old","lud16":"old@example.org"}' };
  await account.profile.handleEvent(await Event.from(copy, circle.signer));
  expect(account.me).toBe(me);
});
