import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { expect, test, vi } from 'vitest';
import WebSocket from 'ws';
import { localOperator } from '../../../../dev/localOperator.ts';
import { type Peers, startPeers } from '../../../../dev/startPeers.ts';
import { appOf, keepChats, textsIn } from '../../../../tests/clients/openChat.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { HubRadio } from '../../../platform/browser/HubRadio.ts';
import { ChatGeneralHandler } from '../../../vl_chat/handler/ChatGeneralHandler.ts';
import { keyOfSession } from '../../../vl_chat/manager/ChatTypeKey.ts';
import { getDefaultSession } from '../../../vl_common/hub/ChatSessionModelISAR.ts';
import { CircleType } from '../../circle/Circle.ts';
import { ChatType } from '../messages/MessageDBISAR.ts';
import { GLOBAL } from './globalChat.ts';

/** Two phones near each other, and somebody who listens. */
const nearby = test.extend<{ peers: Peers; air: string[]; ann: Person; bob: Person }>({
  peers: async ({ task: _ }, use) => {
    const peers = await startPeers();
    await use(peers);
    await peers.close();
  },
  air: [
    async ({ peers }, use) => {
      const radio = radioOf(peers);
      const air: string[] = [];
      radio.onMessage = (_, bytes) => air.push(bytesToHex(bytes));
      await radio.start('listener');
      await use(air);
      await radio.stop();
    },
    { auto: true },
  ],
  ann: async ({ peers }, use) => use(await enter(peers, 'Ann')),
  bob: async ({ peers }, use) => use(await enter(peers, 'Bob')),
});

nearby(
  'two people without a relay write to everybody, and in private',
  async ({ air, ann, bob }) => {
    const global = await open(ann, GLOBAL);
    await sees(ann, bob);
    expect(await global.sendText('Is anybody here?')).toBe(true);
    await shows(bob, GLOBAL, 'Is anybody here?', 1);

    const toAnn = await open(bob, idOf(ann));
    expect(await toAnn.sendText('Me, and this is for you')).toBe(true);
    await shows(ann, idOf(bob), 'Me, and this is for you', 1);
    const toBob = await open(ann, idOf(bob));
    expect(await toBob.sendText('Nobody else reads it')).toBe(true);
    await reads(toAnn, ['Nobody else reads it', 'Me, and this is for you']);
    await reads(toBob, ['Nobody else reads it', 'Me, and this is for you']);

    const heard = (text: string) =>
      air.some((packet) => packet.includes(bytesToHex(utf8ToBytes(text))));
    expect([heard('Is anybody here?'), heard('this is for you')]).toEqual([true, false]);
  },
);

nearby('who starts anew is reached again, and the other one is told', async ({ ann, bob }) => {
  const toBob = await open(ann, idOf(bob));
  await sees(ann, bob);
  await toBob.sendText('one');
  await shows(bob, idOf(ann), 'one', 1);

  await bob.leaveCircle();
  await vi.waitFor(() => expect([...(ann.core.mesh?.near ?? [])]).toEqual(['listener']));
  await toBob.sendText('two');
  await vi.waitFor(() =>
    expect(toBob.dataController.loaded.value.messages[0]?.status).toBe('error'),
  );

  await bob.restartApp();
  keepChats(bob);
  await vi.waitFor(() =>
    expect(toBob.dataController.loaded.value.messages[0]?.type).toBe('system'),
  );
  await toBob.sendText('three');
  const toAnn = await open(bob, idOf(ann));
  await reads(toAnn, ['three', 'one']);
});

nearby('what does not fit into one packet stays with who wrote it', async ({ air, ann, bob }) => {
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
  expect(Math.max(...air.map((packet) => packet.length / 2))).toBe(509);
});

function radioOf({ meshUrl }: Peers): HubRadio {
  return new HubRadio(
    meshUrl,
    async (url) => new WebSocket(url) as unknown as globalThis.WebSocket,
  );
}

async function enter(peers: Peers, name: string): Promise<Person> {
  const person = await Person.signUp(localOperator(peers));
  keepChats(person);
  await person.client.login.joinCircle('', CircleType.meshchat);
  await person.core.account.syncMe({ name });
  return person;
}

function idOf({ core }: Person): string {
  return core.mesh?.currentPeerID ?? '';
}

/** Waits until they know each other's names. By then they have the keys, too. */
async function sees(...people: [Person, Person]): Promise<void> {
  for (const [one, other] of [people, people.toReversed()] as [Person, Person][])
    await vi.waitFor(() =>
      expect(one.core.account.getUserNotifier(idOf(other)).value.name).toBe(
        other.core.account.me.name,
      ),
    );
}

async function open(person: Person, chatId: string): Promise<ChatGeneralHandler> {
  const { client, core } = person;
  const chatType = chatId === GLOBAL ? ChatType.meshChannel : ChatType.meshPrivate;
  const row = await client.hub.sessions?.getSessionModel(chatId);
  const session = row ?? getDefaultSession(chatType, chatId, core.account.currentPubKey);
  const key = keyOfSession(session);
  const chat = ChatGeneralHandler.open(appOf(person), core, session, key);
  await chat.initializeMessage();
  return chat;
}

/** In the list of chats. */
async function shows({ client }: Person, chatId: string, content: string, unreadCount: number) {
  const row = () => client.hub.sessions?.getSessionModel(chatId);
  await vi.waitFor(async () => expect(await row()).toMatchObject({ content, unreadCount }));
}

async function reads(chat: ChatGeneralHandler, texts: string[]): Promise<void> {
  await vi.waitFor(() => expect(textsIn(chat)).toEqual(texts));
}
