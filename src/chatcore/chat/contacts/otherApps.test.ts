import { type AddressInfo, createConnection, createServer } from 'node:net';
import { bytesToHex } from '@noble/hashes/utils.js';
import { generateSecretKey } from 'nostr-tools/pure';
import { expect, onTestFinished, vi } from 'vitest';
import { localFeatures } from '../../../../dev/localOperator.ts';
import { startPeers } from '../../../../dev/startPeers.ts';
import { reducedTest, extendedTest as test } from '../../../../tests/clients/clients.ts';
import { startGroup } from '../../../../tests/clients/groups.ts';
import { appOf, keepChats } from '../../../../tests/clients/openChat.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { OtherApp } from '../../../../tests/support/OtherApp.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { Nip51 } from '../../../nostr/codecs/lists/Nip51.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import { ChatSessionUtils } from '../../../vl_common/hub/ChatSessionUtils.ts';
import { fetchEvents } from '../../common/network/askRelays.ts';
import { MessageDBISAR } from '../messages/MessageDBISAR.ts';

const DAY = 86_400;

async function connect(relayUrl: string, key?: Uint8Array): Promise<OtherApp> {
  const app = await OtherApp.connect(relayUrl, key);
  onTestFinished(() => app.close());
  return app;
}

const textsWith = async ({ core }: Person, receiver: string) =>
  (await core.messages.loadMessagesFromDB({ receiver, since: 0 })).map(
    ({ decryptContent }) => decryptContent,
  );

async function answer({ core }: Person, receiver: string, content: string) {
  const { privateChat } = core.contacts;
  const message = { receiver, type: 'text', content } as const;
  return privateChat.sendPrivateMessage(message, await privateChat.getSendMessageEvent(message));
}

test('another app writes, the user answers, and it reads', async ({ ann, peers }) => {
  const eve = await connect(peers.relayUrl);
  await eve.writeUnwrapped(ann.signer.publicKey, 'Hello');
  await eve.write([ann.signer.publicKey], 'Are you there?');
  await eventually(async () =>
    expect((await textsWith(ann, eve.publicKey)).sort()).toEqual(['Are you there?', 'Hello']),
  );
  const { strangers } = ann.core.groups;
  expect([...strangers.value]).toEqual([eve.publicKey]);
  expect(await answer(ann, eve.publicKey, 'Yes')).toMatchObject({ status: true });
  expect(await eve.read()).toEqual(['Yes']);
  expect([...strangers.value]).toEqual([]);
  await eve.write([ann.signer.publicKey], 'Good');
  await eventually(async () => expect(await textsWith(ann, eve.publicKey)).toHaveLength(4));
  expect([...strangers.value]).toEqual([]);
});

test('an answer goes to where the other one reads, and counts as sent only there', async ({
  ann,
  peers,
}) => {
  const elsewhere = await startPeers();
  onTestFinished(elsewhere.close);
  const eve = await connect(peers.relayUrl);
  const home = await connect(elsewhere.relayUrl, eve.key);
  await eve.publish({ kind: 10050, tags: [['relay', elsewhere.relayUrl]] });
  const answers = await Promise.all(['One', 'Two'].map((text) => answer(ann, eve.publicKey, text)));
  expect(answers).toMatchObject([{ status: true }, { status: true }]);
  expect((await home.read()).sort()).toEqual(['One', 'Two']);
  expect(await eve.read()).toEqual([]);
  expect([...ann.core.circle.connect.webSockets.keys()]).toEqual([peers.relayUrl]);

  await elsewhere.close();
  expect(await answer(ann, eve.publicKey, 'Three')).toMatchObject({ isUnanswered: true });
});

test('a message to several people is for a group, whose name follows the newest', async ({
  ann,
  bob,
  peers,
}) => {
  const eve = await connect(peers.relayUrl);
  const people = [ann, bob].map(({ signer }) => signer.publicKey);
  const now = currentUnixTimestampSeconds();
  await eve.write(people, 'Second', { subject: 'Picnic', createdAt: now - 10 });
  await eve.write(people, 'First', { subject: 'Trip', createdAt: now - 20 });
  const textsOf = async ({ core }: Person, groupId: string) =>
    (await core.messages.loadMessagesFromDB({ groupId, since: 0, messageTypes: ['text'] })).map(
      ({ decryptContent }) => decryptContent,
    );
  for (const person of [ann, bob]) {
    await eventually(async () => {
      const [[id = '', group] = []] = person.core.groups.myGroups;
      expect(group?.value).toMatchObject({ name: 'Picnic', isMLSGroup: false });
      expect(group?.value.members).toEqual([...people, eve.publicKey].sort());
      expect(await textsOf(person, id)).toEqual(['First', 'Second']);
    });
  }
  const [[groupId = ''] = []] = ann.core.groups.myGroups;
  const message = { privateGroupId: groupId, type: 'text', content: 'Gladly' } as const;
  const { chat, strangers } = ann.core.groups;
  expect([...strangers.value].sort()).toEqual([bob.signer.publicKey, eve.publicKey].sort());
  const event = await chat.getSendPrivateGroupMessageEvent(message);
  expect(await chat.sendPrivateGroupMessage(message, event)).toMatchObject({ status: true });
  expect([...strangers.value]).toEqual([]);
  expect(await eve.read()).toContain('Gladly');
  await eventually(async () => expect(await textsOf(bob, groupId)).toContain('Gladly'));
});

test('a message to several people gets to all of them, though the first relay to open refuses it', async ({
  operator,
  peers,
}) => {
  const [town, home] = [await startPeers(), await startPeers()];
  const strict = await ScriptedRelay.start((say, type, event) => {
    if (type === 'EVENT') say('OK', event.id, false, 'restricted: not for strangers');
  });
  const publicRelay = { address: town.relayUrl };
  const endpoints = { ...operator.endpoints, publicRelay };
  const ann = await Person.signUp({ ...operator, endpoints });
  await ann.enterCircle(peers.relayUrl);
  onTestFinished(async () => {
    await ann.leaveCircle();
    await Promise.all([town.close(), home.close()]);
  });
  const eve = await connect(peers.relayUrl);
  const fay = await connect(home.relayUrl);
  const homeOfEve = await connect(home.relayUrl, eve.key);
  const readsAt = [
    ['relay', strict.url],
    ['relay', await openSlowly(home.relayUrl)],
  ];
  for (const { key } of [eve, fay])
    await (await connect(town.relayUrl, key)).publish({ kind: 10050, tags: readsAt });

  await eve.write([ann.signer.publicKey], 'Who comes along?', { others: [fay.publicKey] });
  const { groups } = ann.core;
  await eventually(() => expect(groups.myGroups.size).toBe(1));
  const [privateGroupId = ''] = groups.myGroups.keys();
  const message = { privateGroupId, type: 'text', content: 'Gladly' } as const;
  const event = await groups.chat.getSendPrivateGroupMessageEvent(message);
  expect(await groups.chat.sendPrivateGroupMessage(message, event)).toMatchObject({ status: true });
  for (const app of [homeOfEve, fay])
    await eventually(async () => expect(await app.read()).toEqual(['Gladly']));
});

test('a group without a name is called by the others in it, and has none for them', async ({
  ann,
  bob,
  peers,
}) => {
  const eve = await connect(peers.relayUrl);
  await eve.write([ann.signer.publicKey, bob.signer.publicKey], 'Hello');
  const { groups } = ann.core;
  await eventually(() => expect(groups.myGroups.size).toBe(1));
  await eve.publish({ kind: 0, content: '{"name":"Eve"}' });
  await bob.core.account.profile.updateProfile({ name: 'Bob' });
  const [[privateGroupId = '', group] = []] = groups.myGroups;
  await eventually(() => expect(group?.value.name.split(', ').sort()).toEqual(['Bob', 'Eve']));
  const message = { privateGroupId, type: 'text', content: 'Hi' } as const;
  const { tags } = await groups.chat.getSendPrivateGroupMessageEvent(message);
  expect(tags.map(([name]) => name)).toEqual(['p', 'p', 'p']);
});

test('messages to hundreds of people push out nobody whom the user knows', async ({
  ann,
  bob,
  peers,
}) => {
  await startGroup(ann, [bob]);
  const eve = await connect(peers.relayUrl);
  const crowd = Array.from({ length: 500 }, (_, i) => String(1000 + i).padStart(64, 'f'));
  await eve.write([ann.signer.publicKey], 'Hello', { others: ['nobody'] });
  // Relays refuse an event that names all of them.
  for (const others of [crowd.slice(0, 250), crowd.slice(250)])
    await eve.write([ann.signer.publicKey], 'Hello all', { others });
  const { groups } = ann.core;
  await eventually(() => expect(groups.myGroups.size).toBe(3));
  const sizes = [...groups.myGroups.values()].map(({ value }) => value.members.length);
  expect(sizes).toEqual([2, 252, 252]);
  await ann.enterCircle(peers.relayUrl);
  await bob.core.account.profile.updateProfile({ name: 'Robert' });
  const known = ann.core.account.getUserNotifier(bob.signer.publicKey);
  await eventually(() => expect(known.value.name).toBe('Robert'));
});

test('a group that the user has left stays away, whatever others write there', async ({
  ann,
  bob,
  peers,
}) => {
  keepChats(ann);
  const eve = await connect(peers.relayUrl);
  const people = [ann, bob].map(({ signer }) => signer.publicKey);
  await eve.write(people, 'Hello');
  const { account, circle, groups, messages } = ann.core;
  await eventually(() => expect(groups.myGroups.size).toBe(1));
  const [privateGroupId = ''] = groups.myGroups.keys();
  const text = { privateGroupId, type: 'text', content: 'Hi' } as const;
  const event = await groups.chat.getSendPrivateGroupMessageEvent(text);
  await groups.chat.sendPrivateGroupMessage(text, event);

  // Another device of the user is still in it.
  const createdAt = currentUnixTimestampSeconds() + 5;
  const list = { publicIds: [], privateIds: [privateGroupId], createdAt };
  await circle.connect.sendEvent(await Nip51.createCategorizedBookmarks(list, circle.signer));
  await ChatSessionUtils.leaveGroup(privateGroupId, appOf(ann));
  await eve.write(people, 'Still there?');
  await eve.write([account.currentPubKey], 'You have left');
  const rows = () => ann.client.hub.sessions?.sessions.value?.map(({ chatId }) => chatId);
  await eventually(() => expect(rows()).toContain(eve.publicKey));
  expect(rows()).toEqual([eve.publicKey]);
  await account.profile.handleEvent(
    await Nip51.createCategorizedBookmarks({ ...list, createdAt: createdAt + 60 }, circle.signer),
  );
  expect([...groups.myGroups.keys()]).toEqual([]);
  expect(await messages.loadMessagesFromDB({ groupId: privateGroupId })).toEqual([]);
});

test('what the user writes with another app is in the same chat', async ({
  bob,
  operator,
  peers,
}) => {
  const key = generateSecretKey();
  const ann = await Person.signUp(operator, bytesToHex(key));
  await ann.enterCircle(peers.relayUrl);
  onTestFinished(() => ann.leaveCircle());
  const app = await connect(peers.relayUrl, key);
  const receiver = bob.signer.publicKey;
  await app.writeUnwrapped(receiver, 'Hello');
  await app.write([receiver], 'It is me');
  const both = ['Hello', 'It is me'];
  await eventually(async () => expect((await textsWith(ann, receiver)).sort()).toEqual(both));
  await eventually(async () =>
    expect((await textsWith(bob, ann.signer.publicKey)).sort()).toEqual(both),
  );
});

test('whom the user has blocked is known to their other apps, which do not undo it', async ({
  ann,
}) => {
  const { account, circle } = ann.core;
  const { blockList } = account;
  const people = (...keys: string[]) => keys.map((pubkey) => ({ pubkey }));
  await circle.connect.waitForRelayConnection({ relay: circle.relay });
  const theirs = { publicPeople: people('eve'), privatePeople: people('bob'), words: ['spam'] };
  const { tags, ...list } = await Nip51.createMutePeople(theirs, circle.signer);
  const title = ['title', 'Enough'];
  await circle.connect.sendEvent(
    await Event.from({ ...list, tags: [...tags, title] }, circle.signer),
  );
  const published = async () => {
    const [list] = await fetchEvents(circle.connect, { kinds: [10000] });
    const found = list && (await Nip51.getLists(list, circle.signer));
    expect(list?.tags).toContainEqual(title);
    return [...(found?.people.map(({ pubkey }) => pubkey) ?? []), ...(found?.words ?? [])].sort();
  };
  await blockList.addToBlockList('cid');
  await blockList.addToBlockList('dan');
  expect(blockList.inBlockList('dan')).toBe(true);
  await eventually(async () =>
    expect(await published()).toEqual(['bob', 'cid', 'dan', 'eve', 'spam']),
  );
  await blockList.removeBlockList(['eve', 'cid']);
  await eventually(async () => expect(await published()).toEqual(['bob', 'dan', 'spam']));
  await account.profile.reloadProfileFromRelay(account.currentPubKey);
  expect(account.me.blockedList.toSorted()).toEqual(['bob', 'dan']);
});

test('nothing is published over a list that no relay tells, and blocking counts', async ({
  ann,
}) => {
  let isBusy = true;
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type !== 'REQ') return;
    if (isBusy) say('CLOSED', id, 'error: busy');
    else say('EOSE', id);
  });
  await ann.enterCircle(relay.url);
  const { blockList } = ann.core.account;
  expect(await blockList.addToBlockList('eve')).toMatchObject({ status: true });
  expect(blockList.inBlockList('eve')).toBe(true);
  const asked = () => relay.heard.filter((frame) => JSON.stringify(frame).includes('[10000]'));
  await eventually(() => expect(asked()).toHaveLength(1));
  await ann.leaveCircle();
  expect(relay.heardOf('EVENT')).toEqual([]);

  isBusy = false;
  await ann.enterCircle(relay.url);
  const list = expect.objectContaining({ kind: 10000 });
  await eventually(() => expect(relay.heardOf('EVENT')).toContainEqual(list));
});

reducedTest(
  'without the switch nothing comes; from its day on new messages do',
  async ({ ann, operator, peers }) => {
    const me = ann.signer.publicKey;
    const eve = await connect(peers.relayUrl);
    const longAgo = { createdAt: currentUnixTimestampSeconds() - 10 * DAY };
    await eve.writeUnwrapped(me, 'Old', longAgo);
    const opened = vi.spyOn(ann.signer, 'openGiftWrap');
    await eve.write([me], 'Old, too', longAgo);
    await eventually(() => expect(opened.mock.settledResults).toHaveLength(1));
    expect(await ann.core.circle.database.find(MessageDBISAR)).toEqual([]);

    const extended = { ...operator, extendedFeatures: localFeatures(peers.fileUrl) };
    expect(await ann.restartApp(extended)).toBe(true);
    await eve.writeUnwrapped(me, 'New');
    await eve.write([me], 'New, too');
    const texts = ['New', 'New, too'];
    await eventually(async () =>
      expect((await textsWith(ann, eve.publicKey)).sort()).toEqual(texts),
    );

    expect(await ann.restartApp(operator)).toBe(true);
    expect((await textsWith(ann, eve.publicKey)).sort()).toEqual(texts);
  },
);

/** Returns another address of a relay, at which it takes a while to open. */
async function openSlowly(relayUrl: string): Promise<string> {
  const server = createServer((caller) => {
    const relay = createConnection(Number(new URL(relayUrl).port), '127.0.0.1');
    setTimeout(() => caller.pipe(relay).pipe(caller), 500);
    for (const socket of [caller, relay]) socket.on('error', () => caller.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
