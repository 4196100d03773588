import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { expect, test, vi } from 'vitest';
import WebSocket from 'ws';
import { localOperator } from '../../../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../../../dev/startPeers.ts';
import { newDevice } from '../../../../tests/clients/newDevice.ts';
import { appOf, keepChats, textsIn } from '../../../../tests/clients/openChat.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { MadeUpBluetooth } from '../../../../tests/support/MadeUpBluetooth.ts';
import type { Host } from '../../../app/Host.ts';
import { EncryptionService } from '../../../mesh/encryption/EncryptionService.ts';
import {
  BinaryProtocol,
  EVERYBODY,
  type MeshChatPacket,
  PacketType,
} from '../../../mesh/protocol/BinaryProtocol.ts';
import { createCompatiblePayload } from '../../../mesh/protocol/chatPayload.ts';
import { generate64RandomHexChars } from '../../../nostr/Keychain.ts';
import { HubRadio } from '../../../platform/browser/HubRadio.ts';
import { ChatGeneralHandler } from '../../../vl_chat/handler/ChatGeneralHandler.ts';
import { getDefaultSession } from '../../../vl_common/hub/ChatSessionModelISAR.ts';
import { MeshChatUserHelper } from '../../../vl_common/search/MeshChatUserHelper.ts';
import { CircleType } from '../../circle/Circle.ts';
import { ConnectStatus } from '../../common/network/ConnectStatus.ts';
import { ChatType } from '../messages/MessageDBISAR.ts';
import { GLOBAL } from './globalChat.ts';

const STRANGER = '5ca1ab1e';

/** Hears everything, and can say anything. */
class Stranger {
  readonly heard: string[] = [];
  private readonly radio: HubRadio;

  constructor({ meshUrl }: Peers) {
    const openSocket = async (url: string) => new WebSocket(url) as unknown as globalThis.WebSocket;
    this.radio = new HubRadio(meshUrl, openSocket);
    this.radio.onMessage = (_, bytes) => this.heard.push(bytesToHex(bytes));
  }

  get chats(): number {
    return this.heard.filter((packet) => packet.startsWith('0104')).length;
  }

  start(): Promise<unknown> {
    return new Promise((resolve) => {
      this.radio.onChange = resolve;
      this.radio.start(STRANGER);
    });
  }

  stop(): void {
    this.radio.stop();
  }

  send(
    packet: Partial<MeshChatPacket> & Pick<MeshChatPacket, 'type' | 'payload'>,
  ): Promise<boolean> {
    const head = { ttl: 7, timestamp: Date.now(), senderID: STRANGER };
    return this.radio.send(BinaryProtocol.encode({ ...head, ...packet }));
  }

  /** To everybody. */
  write(
    content: string,
    senderID: string,
    timestamp = Date.now(),
    more: Partial<MeshChatPacket> = {},
  ): Promise<boolean> {
    const names = { senderID, senderNickname: 'Me', timestamp };
    const payload = createCompatiblePayload({ ...names, content, isPrivate: false });
    return this.send({ type: PacketType.chat, recipientID: EVERYBODY, senderID, payload, ...more });
  }
}

const nearby = test.extend<{ peers: Peers; stranger: Stranger; ann: Person; bob: Person }>({
  peers: async ({ task: _ }, use) => {
    const peers = await startPeers();
    await use(peers);
    await peers.close();
  },
  stranger: [
    async ({ peers }, use) => {
      const stranger = new Stranger(peers);
      await stranger.start();
      await use(stranger);
      stranger.stop();
    },
    { auto: true },
  ],
  ann: async ({ peers }, use) => use(await enter(peers, 'Ann')),
  bob: async ({ peers }, use) => use(await enter(peers, 'Bob')),
});

nearby('two people write to everybody, and in private', async ({ stranger, ann, bob }) => {
  const global = await open(ann, GLOBAL);
  await sees(ann, bob);
  expect(await global.sendText('Is anybody here?')).toBe(true);
  await shows(bob, GLOBAL, 'Is anybody here?', 1);
  expect(nameOf(bob, idOf(ann))).toBe('Ann');

  const toAnn = await open(bob, idOf(ann));
  expect(await toAnn.sendText('Me, and this is for you')).toBe(true);
  await shows(ann, idOf(bob), 'Me, and this is for you', 1);
  const toBob = await open(ann, idOf(bob));
  expect(await toBob.sendText('Nobody else reads it')).toBe(true);
  await reads(toAnn, ['Nobody else reads it', 'Me, and this is for you']);
  await reads(toBob, ['Nobody else reads it', 'Me, and this is for you']);

  const hears = (text: string) =>
    stranger.heard.some((packet) => packet.includes(bytesToHex(utf8ToBytes(text))));
  expect([hears('Is anybody here?'), hears('this is for you')]).toEqual([true, false]);
});

nearby('nothing but the hub is asked for', async ({ peers }) => {
  const person = await Person.signUp(localOperator(peers));
  const { connections } = person.client.host;
  const openSocket = vi.spyOn(connections, 'openSocket');
  const httpFetch = vi.spyOn(connections, 'httpFetch');
  await person.client.login.joinCircle('', CircleType.meshchat);
  await expect.poll(() => openSocket.mock.calls.length).toBe(1);
  await person.leaveCircle();
  expect(openSocket.mock.calls).toEqual([[expect.stringContaining(peers.meshUrl)]]);
  expect(httpFetch).not.toHaveBeenCalled();
});

nearby('who starts anew is reached again, and the other one is told', async ({ ann, bob }) => {
  const toBob = await writeAfterLeaving(ann, bob);
  await expect.poll(() => newest(toBob)?.status).toBe('sending');

  await bob.restartApp();
  keepChats(bob);
  await expect.poll(() => newest(toBob)?.type).toBe('system');
  const two = () =>
    toBob.dataController.loaded.value.messages.find(
      (one) => one.type === 'text' && one.text === 'two',
    );
  await expect.poll(() => two()?.status).toBe('error');
  await toBob.sendText('three');
  const toAnn = await open(bob, idOf(ann));
  await reads(toAnn, ['three', 'one']);

  const failed = two();
  if (failed) await toBob.sender.resendMessage(failed);
  await reads(toAnn, ['two', 'three', 'one']);
});

nearby('new keys are told also to those who have started anew meanwhile', async ({ ann, bob }) => {
  await sees(ann, bob);
  await (await open(bob, idOf(ann))).sendText('one');
  await shows(ann, idOf(bob), 'one', 1);
  await ann.restartApp();
  keepChats(ann);
  await sees(ann, bob);
  expect(newest(await open(ann, idOf(bob)))?.type).toBe('text');
  await ann.leaveCircle();
  await bob.restartApp();
  await ann.restartApp();
  keepChats(ann);
  await expect.poll(async () => newest(await open(ann, idOf(bob)))?.type).toBe('system');
});

nearby('whoever has new keys has them at the beginning of a chat, too', async ({ ann, bob }) => {
  await sees(ann, bob);
  await (await open(bob, GLOBAL)).sendText('Hi');
  await shows(ann, GLOBAL, 'Hi', 1);
  const bobsId = idOf(bob);
  const { account } = ann.core;
  await bob.restartApp();
  keepChats(bob);
  await expect.poll(() => account.getUserNotifier(bobsId).value.hasNewMeshKeys).toBe(true);
  // Until the chat is opened, nothing of it is in the list.
  expect(await ann.client.hub.sessions?.getSessionModel(bobsId)).toBeUndefined();
  await (await open(bob, GLOBAL)).sendText('Me again');
  await shows(ann, GLOBAL, 'Me again', 2);
  const toBob = await open(ann, bobsId);
  expect(newest(toBob)?.type).toBe('system');
  await toBob.sendText('Is it you?');
  await reads(await open(bob, idOf(ann)), ['Is it you?']);
});

nearby('what waits when the app ends is not sent', async ({ peers, ann, bob }) => {
  const toBob = await writeAfterLeaving(ann, bob);
  const bobsId = toBob.session.chatId;
  await shows(ann, bobsId, 'two', 0);
  // Bluetooth may be gone for good.
  const { meshHubUrl: _, ...operator } = localOperator(peers);
  await ann.restartApp(operator);
  keepChats(ann);
  await expect.poll(async () => newest(await open(ann, bobsId))?.status).toBe('error');
  expect(textsIn(await open(ann, bobsId))).toEqual(['two', 'one']);
});

nearby('whoever is near has a name in one line', async ({ stranger, ann }) => {
  const callThemselves = async (name: string) =>
    stranger.send({ type: PacketType.announce, payload: utf8ToBytes(name) });
  await expect.poll(() => namesNear(ann)).toHaveLength(1);
  await callThemselves('\u202eEve\nBob');
  await expect.poll(() => namesNear(ann)).toEqual(['Eve Bob']);
  await callThemselves('\u3164');
  await expect.poll(() => namesNear(ann)).toEqual(['User5ca1']);
});

nearby('with nobody near a text to everybody is not sent', async ({ stranger, ann }) => {
  stranger.stop();
  await expect.poll(() => namesNear(ann)).toEqual([]);
  const global = await open(ann, GLOBAL);
  await global.sendText('Hello?');
  await expect.poll(() => newest(global)?.status).toBe('error');
});

nearby(
  'what does not fit into one packet stays with who wrote it',
  async ({ stranger, ann, bob }) => {
    await sees(ann, bob);
    const global = await open(ann, GLOBAL);
    const toBob = await open(ann, idOf(bob));
    for (const [chat, most] of [
      [global, 377],
      [toBob, 217],
    ] as const) {
      expect(await chat.sendText('é'.repeat(most / 2 + 1))).toBe(false);
      expect(await chat.sendText('x'.repeat(most))).toBe(true);
      await shows(bob, chat === global ? GLOBAL : idOf(ann), expect.stringContaining('xxx'), 1);
    }
    expect(Math.max(...stranger.heard.map((packet) => packet.length / 2))).toBe(509);
  },
);

nearby(
  'one person on two devices is two, whom a third one reaches each',
  async ({ peers, ann }) => {
    const key = generate64RandomHexChars();
    const phone = await enter(peers, 'Cid', key);
    const tablet = await enter(peers, 'Cid', key);
    expect(idOf(phone)).not.toBe(idOf(tablet));
    await sees(ann, phone);
    await sees(ann, tablet);
    await expect.poll(() => namesNear(ann)).toEqual(expect.arrayContaining(['Cid', 'Cid']));
    for (const [device, text] of [
      [phone, 'to the phone'],
      [tablet, 'to the tablet'],
    ] as const) {
      const chat = await open(ann, idOf(device));
      await chat.sendText(text);
      await reads(await open(device, idOf(ann)), [text]);
    }
    // A greeting of one is no news about the other.
    await rename(phone, 'Cid on the phone');
    await expect.poll(() => namesNear(ann)).toContain('Cid on the phone');
    await reads(await open(ann, idOf(tablet)), ['to the tablet']);
    expect((await open(ann, idOf(tablet))).dataController.loaded.value.messages).toHaveLength(1);
  },
);

nearby(
  'a stranger cannot write in the name of others, and fills no disk',
  async ({ stranger, ann, bob }) => {
    await sees(ann, bob);
    await open(ann, GLOBAL);
    const before = [...ann.core.account.userCache.keys()];
    // In a channel that is named like a person, that person's chat would go to everybody.
    const channel = utf8ToBytes(idOf(bob));
    const names = { senderID: STRANGER, senderNickname: 'Bob', timestamp: Date.now() };
    const plain = createCompatiblePayload({ ...names, content: 'in a channel', isPrivate: false });
    plain[0] = (plain[0] ?? 0) | 0x40;
    const payload = new Uint8Array([...plain, channel.length, ...channel]);
    await stranger.send({ type: PacketType.chat, recipientID: EVERYBODY, payload });
    await stranger.write('as Bob', idOf(bob));
    const keys = await EncryptionService.create();
    await stranger.write('as Bob, signed', idOf(bob), undefined, {
      signature: new Uint8Array(64).fill(7),
    });
    await stranger.write('as Ann herself', idOf(ann));
    for (let i = 0; i < 1000; i++) {
      const senderID = i.toString(16).padStart(8, '0');
      await stranger.send({
        type: PacketType.announce,
        payload: utf8ToBytes(`Name ${i}`),
        senderID,
      });
    }
    await stranger.send({ type: PacketType.keyExchange, payload: utf8ToBytes('no keys') });
    await stranger.write('as a stranger', STRANGER);
    await shows(ann, GLOBAL, 'as a stranger', expect.any(Number));
    await reads(await open(ann, GLOBAL), ['as a stranger']);
    expect(await ann.client.hub.sessions?.getSessionModel(idOf(bob))).toBeUndefined();
    expect([...ann.core.account.userCache.keys()]).toEqual([...before, STRANGER]);

    // With new keys they count as somebody who has started anew: nobody can tell the two apart.
    await stranger.send({
      type: PacketType.keyExchange,
      payload: keys.bundle,
      senderID: idOf(bob),
    });
    await stranger.write('as Bob, unsigned', idOf(bob));
    await stranger.write('still a stranger', STRANGER);
    await shows(ann, GLOBAL, 'still a stranger', expect.any(Number));
    await reads(await open(ann, GLOBAL), ['still a stranger', 'as a stranger']);
  },
);

nearby('thousands of names from one phone keep nobody waiting', async ({ stranger, ann, bob }) => {
  await sees(ann, bob);
  const toAll = await open(ann, GLOBAL);
  const before = ann.core.account.userCache.size;
  for (let i = 0; i < 5000; i++) await stranger.write('Me, too', i.toString(16).padStart(8, '0'));
  await (await open(bob, GLOBAL)).sendText('And I?');
  await expect.poll(() => textsIn(toAll)[0]).toBe('And I?');
  expect(ann.core.account.userCache.size - before).toBe(101);
});

nearby('nothing that a blocked person writes is kept', async ({ stranger, ann, bob }) => {
  await sees(ann, bob);
  const toEverybody = await open(bob, GLOBAL);
  await toEverybody.sendText('Hi');
  await shows(ann, GLOBAL, 'Hi', 1);
  await ann.core.account.blockList.addToBlockList(idOf(bob));
  const heard = stranger.chats;
  await toEverybody.sendText('to all');
  await (await open(bob, idOf(ann))).sendText('to Ann');
  await expect.poll(() => stranger.chats).toBe(heard + 2);
  await stranger.write('And I?', STRANGER);
  await shows(ann, GLOBAL, 'And I?', 2);
  await reads(await open(ann, GLOBAL), ['And I?', 'Hi']);
  expect(await ann.client.hub.sessions?.getSessionModel(idOf(bob))).toBeUndefined();
});

nearby(
  'texts to everybody stand where they came, whatever a clock says',
  async ({ stranger, ann }) => {
    const hour = 3_600_000;
    const global = await open(ann, GLOBAL);
    await global.sendText('one');
    await stranger.write('two, a day late', '0000000c', Date.now() - 24 * hour);
    await reads(global, ['two, a day late', 'one']);
    await stranger.write('three, an hour early', '0000000d', Date.now() + hour);
    await reads(global, ['three, an hour early', 'two, a day late', 'one']);
    await stranger.write('four', STRANGER);
    await reads(global, ['four', 'three, an hour early', 'two, a day late', 'one']);
  },
);

nearby(
  'where the other clock is ahead, a text after a restart arrives too',
  async ({ ann, bob }) => {
    await sees(ann, bob);
    const toAnn = await open(bob, idOf(ann));
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
    await toAnn.sendText('one');
    await shows(ann, idOf(bob), 'one', 1);
    vi.useRealTimers();
    await (await open(ann, idOf(bob))).sendText('two');
    await reads(toAnn, ['two', 'one']);
    await ann.restartApp();
    keepChats(ann);
    // That these keys are new stands below all that is older.
    await expect.poll(() => newest(toAnn)?.type).toBe('system');
    await sees(ann, bob);
    await (await open(ann, idOf(bob))).sendText('three');
    await reads(toAnn, ['three', 'two', 'one']);
  },
);

nearby('a new name is told, and there after a restart', async ({ ann, bob }) => {
  await sees(ann, bob);
  await (await open(bob, GLOBAL)).sendText('Hi');
  await shows(ann, GLOBAL, 'Hi', 1);
  const bobsId = idOf(bob);
  await rename(bob, 'Bobby');
  await expect.poll(() => nameOf(ann, bobsId)).toBe('Bobby');
  expect(MeshChatUserHelper.getCurrentUsers(ann.core)).toContainEqual(
    expect.objectContaining({ pubKey: bobsId, name: 'Bobby' }),
  );
  await bob.restartApp();
  expect(bob.core.account.me.name).toBe('Bobby');
});

nearby('without a radio nobody joins, and what was written can be read', async ({ peers, ann }) => {
  await (await open(ann, GLOBAL)).sendText('Hi');
  const { meshHubUrl: _, ...operator } = localOperator(peers);
  await ann.restartApp(operator);
  keepChats(ann);
  const global = await open(ann, GLOBAL);
  expect(textsIn(global)).toEqual(['Hi']);
  expect(ann.client.hub.circleRelayStatus.value).toBe(ConnectStatus.closed);
  expect(await global.sendText('Hello?')).toBe(false);

  const newcomer = await Person.signUp(operator);
  await expect(newcomer.client.login.joinCircle('', CircleType.meshchat)).rejects.toThrow();
});

nearby(
  'Bluetooth that is off or forbidden comes back, and what has waited goes out',
  async ({ peers }) => {
    const air = { phones: new Set<MadeUpBluetooth>(), visits: new Set<never>() };
    const bluetooth = new MadeUpBluetooth(air, false);
    const ann = await enter(peers, 'Ann', undefined, { ...newDevice(), bluetooth });
    const status = ann.client.hub.circleRelayStatus;
    await expect.poll(() => status.value).toBe(ConnectStatus.closed);
    const bobsBluetooth = new MadeUpBluetooth(air);
    bobsBluetooth.longestWrite = 182;
    const bob = await enter(peers, 'Bob', undefined, { ...newDevice(), bluetooth: bobsBluetooth });
    bluetooth.set(true);
    await sees(ann, bob);
    expect(status.value).toBe(ConnectStatus.open);
    const toBob = await open(ann, idOf(bob));
    await toBob.sendText('one');
    const toAnn = await open(bob, idOf(ann));
    await reads(toAnn, ['one']);

    bluetooth.set(false);
    expect(status.value).toBe(ConnectStatus.closed);
    await toBob.sendText('two');
    await expect.poll(() => newest(toBob)?.status).toBe('sending');
    bluetooth.set(true);
    await reads(toAnn, ['two', 'one']);
    await expect.poll(() => newest(toBob)?.status).toBe('sent');

    // Who was meant is known also after a restart.
    bluetooth.set(false);
    await ann.restartApp();
    keepChats(ann);
    await (await open(ann, idOf(bob))).sendText('three');
    bluetooth.set(true);
    await reads(toAnn, ['three', 'two', 'one']);
    for (const person of [ann, bob]) await person.leaveCircle();
  },
);

async function enter(
  peers: Peers,
  name: string,
  privateKey?: string,
  device?: Host,
): Promise<Person> {
  const person = await Person.signUp(localOperator(peers), privateKey, device);
  keepChats(person);
  await person.client.login.joinCircle('', CircleType.meshchat);
  await rename(person, name);
  return person;
}

function rename({ core }: Person, name: string): Promise<unknown> {
  return core.account.profile.updateProfile({ name });
}

function idOf({ core }: Person): string {
  return core.mesh?.currentPeerID ?? '';
}

function namesNear({ core }: Person): string[] | undefined {
  return core.mesh?.getPeers().map(({ nickname }) => nickname);
}

function nameOf({ core }: Person, id: string): string {
  return core.account.getUserNotifier(id).value.name;
}

/** Waits until they know each other's names. By then they have the keys, too. */
async function sees(...people: [Person, Person]): Promise<void> {
  for (const [one, other] of [people, people.toReversed()] as [Person, Person][])
    await expect.poll(() => namesNear(one)).toContain(other.core.account.me.name);
}

/** “one” reaches the other one, who leaves, and “two” waits. */
async function writeAfterLeaving(person: Person, other: Person): Promise<ChatGeneralHandler> {
  const chat = await open(person, idOf(other));
  await sees(person, other);
  await chat.sendText('one');
  await shows(other, idOf(person), 'one', 1);
  const { name } = other.core.account.me;
  await other.leaveCircle();
  await expect.poll(() => namesNear(person)).not.toContain(name);
  await chat.sendText('two');
  return chat;
}

async function open(person: Person, chatId: string): Promise<ChatGeneralHandler> {
  const { client, core } = person;
  const chatType = chatId === GLOBAL ? ChatType.meshChannel : ChatType.meshPrivate;
  const row = await client.hub.sessions?.getSessionModel(chatId);
  const session = row ?? getDefaultSession(chatType, chatId, core.account.currentPubKey);
  const chat = ChatGeneralHandler.open({ app: appOf(person), core, session });
  await chat.initializeMessage();
  return chat;
}

/** In the list of chats. */
async function shows({ client }: Person, chatId: string, content: string, unreadCount: number) {
  const row = () => client.hub.sessions?.getSessionModel(chatId);
  await vi.waitFor(async () => expect(await row()).toMatchObject({ content, unreadCount }));
}

async function reads(chat: ChatGeneralHandler, texts: string[]): Promise<void> {
  await expect.poll(() => textsIn(chat)).toEqual(texts);
}

function newest({ dataController }: ChatGeneralHandler) {
  return dataController.loaded.value.messages[0];
}
