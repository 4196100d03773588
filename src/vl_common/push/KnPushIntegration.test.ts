import { beforeEach, expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { meet, nobody } from '../../../tests/clients/groups.ts';
import { appOf, keepChats } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { MadeUpPushKit } from '../../../tests/support/MadeUpPushKit.ts';
import { CallMessageState, callContent } from '../../chatcore/chat/calls/CallMessage.ts';
import {
  ChatType,
  type MessageDBISAR,
  newMessage,
} from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { CallMedia } from '../../platform/CallLine.ts';
import { KnPushIntegration } from './KnPushIntegration.ts';
import { KnUserPushNotificationManager } from './KnUserPushNotificationManager.ts';

const [bob, cid, dan] = ['b0'.repeat(32), 'c1'.repeat(32), 'd2'.repeat(32)] as const;
const newPage = () => Object.assign(new EventTarget(), { visibilityState: 'hidden' });
let page = newPage();

beforeEach(() => {
  page = newPage();
  vi.stubGlobal('document', page);
  return () => vi.unstubAllGlobals();
});

function setVisibility(state: DocumentVisibilityState): void {
  page.visibilityState = state;
  page.dispatchEvent(new Event('visibilitychange'));
}

/** Starts notices for a person. Their texts are the names of the texts, with the values in them. */
function follow(person: Person) {
  keepChats(person);
  const kit = new MadeUpPushKit();
  const app = appOf(person);
  const text = (key: string, values?: object) => [key, ...Object.values(values ?? {})].join(' ');
  vi.spyOn(app.localized, 'text').mockImplementation(text);
  const settings = new KnUserPushNotificationManager(app, kit);
  new KnPushIntegration(app, kit, settings);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  return { kit, settings };
}

let count = 0;

/** Makes a message that has just come. */
function receive(person: Person, sender: string, values: Partial<MessageDBISAR> = {}) {
  const message = newMessage({
    messageId: `message ${++count}`,
    sender,
    receiver: person.signer.publicKey,
    decryptContent: 'Hello',
    createTime: count,
    chatType: ChatType.private,
    ...values,
  });
  person.client.hub.tell('didReceiveMessageCallback', message);
  return message;
}

/** Reading the chat's row takes some turns. */
async function pass(milliseconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(milliseconds);
  for (let i = 0; i < 20; i++) await new Promise(setImmediate);
}

test('messages of one chat that follow each other make one notice', async ({ ann }) => {
  const { kit } = follow(ann);
  receive(ann, bob);
  await pass(900);
  receive(ann, bob);
  await pass(900);
  receive(ann, cid, { decryptContent: 'And <b>me</b>?' });
  expect(kit.texts).toEqual([]);
  await pass(1000);
  expect(kit.texts).toEqual([
    ['vl_common.new_message', 'vl_common.new_messages_content 2'],
    [expect.stringMatching(/^npub/), 'And <b>me</b>?'],
  ]);
  receive(ann, bob, { decryptContent: 'One more' });
  await pass(1000);
  expect(kit.texts[0]).toEqual([expect.stringMatching(/^npub/), 'One more']);
  expect(kit.sounds).toBe(3);
  setVisibility('visible');
  expect(kit.texts).toEqual([]);
});

test('a notice has the beginnings of names and texts, and never the key of a file', async ({
  ann,
}) => {
  const { kit } = follow(ann);
  await ann.core.account.saveUserToDB(bob, { name: 'B'.repeat(10_000) });
  const decryptSecret = 'f00d'.repeat(16);
  receive(ann, bob, {
    type: 'encryptedImage',
    content: JSON.stringify({ content: 'https://files.example/photo', decryptSecret }),
    decryptContent: 'https://files.example/photo',
    decryptSecret,
  });
  receive(ann, cid, { decryptContent: 'c'.repeat(10_000) });
  await pass(1000);
  const [[name = '', photo] = [], [, text = ''] = []] = kit.texts;
  expect(name).toMatch(/^B{60}…$/);
  expect(photo).toContain('message_type_image');
  expect(photo).not.toContain('f00d');
  expect(text).toMatch(/^c{200}…$/);
});

test('people read in the notice which call they have missed', async ({ ann }) => {
  const { kit } = follow(ann);
  const call = { type: MessageType.call, read: false };
  const decryptContent = (media: CallMedia) =>
    callContent.write({ state: CallMessageState.cancel, media });
  receive(ann, bob, { ...call, decryptContent: decryptContent('audio') });
  receive(ann, cid, { ...call, decryptContent: decryptContent('video') });
  await pass(1000);
  const texts = kit.texts.map(([, text]) => text);
  expect(texts).toEqual(['vl_common.missed_voice_call', 'vl_common.missed_video_call']);
});

test('a notice of a late message does not have what the user has written since', async ({
  ann,
}) => {
  const { kit } = follow(ann);
  receive(ann, ann.signer.publicKey, { receiver: bob, createTime: 1e6 });
  receive(ann, bob, { decryptContent: 'I am in a tunnel' });
  await pass(1000);
  expect(kit.texts.map(([, text]) => text)).toEqual(['vl_common.new_message_content']);
});

test('no text passes for the words of the app', async ({ ann }) => {
  const { kit } = follow(ann);
  const words = '{"text":"vl_common.relay_is_silent","values":{}}';
  receive(ann, bob, { decryptContent: words });
  await pass(1000);
  expect(kit.texts).toEqual([[expect.stringMatching(/^npub/), words]]);
});

test('people hear of an invitation', async ({ ann, bob }) => {
  const { kit } = follow(bob);
  vi.useRealTimers();
  await meet(ann, bob);
  const members = [ann.signer.publicKey, bob.signer.publicKey];
  await ann.core.groups.createMLSGroup({ name: 'Trip', members, admins: members }, nobody);
  await vi.waitFor(() => expect(kit.texts).toHaveLength(1), 10_000);
  expect(kit.texts[0]?.[1]).toMatch(/^vl_chat.invite_private_chat/);
});

type Change = (ann: Person, device: ReturnType<typeof follow>, message: MessageDBISAR) => unknown;
const changes: Record<string, Change> = {
  'the user is back in the app': () => setVisibility('visible'),
  'the permission was taken back': (_, { kit }) => Object.assign(kit, { permission: 'denied' }),
  'the switch is off': (_, { settings }) => settings.setAllowReceiveNotification(false),
  'the chat is muted': ({ core }) => core.contacts.muteFriend(bob),
  'the message was deleted': ({ client }, _, message) =>
    client.hub.tell('didMessageDeleteCallBack', [message]),
  'the chat is gone': ({ client }) => client.hub.tell('deleteSessionCallback', [bob]),
  'the circle was left': (ann) => ann.leaveCircle(),
};

test.for(Object.keys(changes))(
  'a message makes no notice when %s meanwhile',
  async (name, { ann }) => {
    const device = follow(ann);
    const message = receive(ann, bob);
    await pass(500);
    await changes[name]?.(ann, device, message);
    await pass(1000);
    expect(device.kit.sounds).toBe(0);
  },
);

test('a notice goes with its message, its chat and the circle', async ({ ann }) => {
  const { kit } = follow(ann);
  const { hub } = ann.client;
  const messages = [receive(ann, bob), receive(ann, cid), receive(ann, dan)];
  receive(ann, ann.signer.publicKey, { receiver: bob }); // the user's own message gets no notice
  await pass(1000);
  const threads = () => [...kit.shown.keys()];
  expect(threads()).toEqual([bob, cid, dan]);
  hub.tell('didMessageDeleteCallBack', messages.slice(0, 1));
  expect(threads()).toEqual([cid, dan]);
  hub.tell('deleteSessionCallback', [cid]);
  expect(threads()).toEqual([dan]);
  vi.useRealTimers();
  await ann.leaveCircle();
  expect(threads()).toEqual([]);
});
