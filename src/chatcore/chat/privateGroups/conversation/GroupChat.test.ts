import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import { linesIn, readsIn, say, startGroup } from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { isGroupEvent, MoodyRelay } from '../../../../../tests/support/MoodyRelay.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';

async function statusOf({ core }: Person, text: string): Promise<number | undefined> {
  const isIt = 'WHERE decryptContent = ?';
  const [message] = await core.circle.database.find(MessageDBISAR, isIt, [text]);
  return message?.status;
}

test('a message that comes back has been sent, whatever the relay answers', async ({
  ann,
  bob,
  peers,
}) => {
  const relay = await MoodyRelay.start(peers.relayUrl);
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  let isBack = false;
  relay.toClient = (frame) => {
    if (frame[0] === 'OK') return [['OK', frame[1], false, 'error: cannot tell']];
    isBack ||= frame[2]?.kind === 445;
    return [frame];
  };
  await say(ann, chat, 'Hi');
  await vi.waitUntil(() => isBack);
  await vi.waitFor(async () => expect(await statusOf(ann, 'Hi')).toBe(MessageStatus.sent));
});

test.for([
  ['has got it', true, MessageStatus.sent],
  ['has not got it', false, MessageStatus.failed],
] as const)(
  'a message on its way when the app was closed, and the relay %s',
  async ([, arrives, status], { ann, bob, peers }) => {
    const relay = await MoodyRelay.start(peers.relayUrl);
    await ann.enterCircle(relay.url);
    const chat = await startGroup(ann, [bob]);
    let isSent = false;
    relay.toClient = () => [];
    relay.toRelay = (frame) => {
      isSent ||= isGroupEvent(frame);
      return isGroupEvent(frame) && !arrives ? undefined : frame;
    };
    const sending = say(ann, chat, 'Hi');
    await vi.waitUntil(() => isSent);
    // As when the process ends: nobody hears that the answer is missing.
    vi.spyOn(ann.core.messages, 'updateMessage').mockResolvedValue(undefined);
    await ann.leaveCircle();
    await sending;

    relay.toClient = (frame) => [frame];
    relay.toRelay = (frame) => frame;
    await ann.enterCircle(relay.url);
    await vi.waitFor(async () => expect(await statusOf(ann, 'Hi')).toBe(status), 5000);
  },
);

test('a message that cannot be encrypted has failed', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const told = vi.spyOn(ann.callBacks.groups, 'groupMessageCallBack');
  await ann.core.circle.engine.deleteGroup(chat.mlsGroupId ?? new Uint8Array());
  expect(await say(ann, chat, 'Hi')).toMatchObject({ status: false });
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ status: MessageStatus.failed }));
  expect(await statusOf(ann, 'Hi')).toBe(MessageStatus.failed);
});

test('an answer follows its question, though the clocks are an hour apart', async ({
  ann,
  bob,
}) => {
  const chat = await startGroup(ann, [bob]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  await say(ann, chat, 'Are you there?');
  vi.useRealTimers();
  await readsIn(bob, chat, ['Are you there?']);
  await say(bob, chat, 'Yes');
  await say(bob, chat, 'And you?');
  const texts = ['Are you there?', 'Yes', 'And you?'];
  await readsIn(ann, chat, texts);
  for (const person of [ann, bob]) expect(await linesIn(person, chat, 'text')).toEqual(texts);
});

test('nobody hears of a message whose time was over before it came', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const told = vi.spyOn(bob.callBacks.groups, 'groupMessageCallBack');
  const tags = [['expiration', String(currentUnixTimestampSeconds() - 1)]];
  const event = await Event.from({ kind: 9, tags, content: 'Too late' }, ann.signer);
  await ann.core.groups.chat.sendMessageToMLSGroup(chat, event);
  await say(ann, chat, 'Hi');
  await readsIn(bob, chat, ['Hi']);
  expect(told.mock.calls).toEqual([[expect.objectContaining({ content: 'Hi' })]]);
});
