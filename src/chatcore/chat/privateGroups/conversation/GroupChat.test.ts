import { expect, onTestFinished, vi } from 'vitest';
import type { Peers } from '../../../../../dev/startPeers.ts';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  haveSentKeys,
  join,
  keysOf,
  linesIn,
  meet,
  noticesIn,
  readsIn,
  say,
  sees,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { isGroupEvent } from '../../../../../tests/support/MoodyRelay.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { withResolvers } from '../../../../platform/threads/withResolvers.ts';
import { MessageDBISAR, MessageStatus } from '../../messages/MessageDBISAR.ts';

async function statusOf({ core }: Person, text: string): Promise<number | undefined> {
  const isIt = 'WHERE decryptContent = ?';
  const [message] = await core.circle.database.find(MessageDBISAR, isIt, [text]);
  return message?.status;
}

const envelopesOn = ({ relay }: Peers) => relay.events().filter(({ kind }) => kind === 445).length;

test('a message that comes back has been sent, whatever the relay answers', async ({
  ann,
  bob,
  relay,
}) => {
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
  ['has got it', true],
  ['has not got it', false],
] as const)(
  'a message on its way when the app was closed arrives once, whether the relay %s',
  async ([, arrives], { ann, bob, peers, relay }) => {
    await ann.enterCircle(relay.url);
    const chat = await startGroup(ann, [bob]);
    await say(ann, chat, 'Before');
    const before = envelopesOn(peers);
    let isSent = false;
    relay.toClient = () => [];
    relay.toRelay = (frame) => {
      isSent ||= isGroupEvent(frame);
      return isGroupEvent(frame) && !arrives ? undefined : frame;
    };
    const sending = say(ann, chat, 'Hi');
    await vi.waitUntil(() => isSent);
    await ann.leaveCircle();
    expect(await sending).toMatchObject({ isUnanswered: true });

    relay.toClient = (frame) => [frame];
    relay.toRelay = (frame) => frame;
    await ann.enterCircle(relay.url);
    await eventually(async () => expect(await statusOf(ann, 'Hi')).toBe(MessageStatus.sent));
    expect(envelopesOn(peers)).toBe(before + 1);
    await readsIn(bob, chat, ['Before', 'Hi']);
  },
);

test('what is written without the relay goes two days later, to those who are still there', async ({
  ann,
  bob,
  cid,
  peers,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob, cid], [bob]);
  await say(ann, chat, 'Before');
  await readsIn(cid, chat, ['Before']);
  relay.goAway();
  const texts = ['One', 'Two', 'Three', 'The relay is back, and has not told anything yet'];
  for (const text of texts.slice(0, 3))
    expect(await say(ann, chat, text)).toMatchObject({ status: false, isUnanswered: true });
  expect(await statusOf(ann, 'One')).toBe(MessageStatus.sending);
  await ann.restartApp();
  await bob.core.groups.removeMembersFromPrivateGroup(chat.privateGroupId, keysOf([cid]));
  await sees(cid, chat, [ann, bob]);
  await bob.leaveCircle();

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 86_400_000 });
  onTestFinished(() => void vi.useRealTimers());
  relay.comeBack();
  const { promise: isTold, resolve: tell } = withResolvers();
  relay.toClient = async (frame) => {
    await isTold;
    return [frame];
  };
  await ann.leaveCircle();
  await ann.enterCircle(relay.url);
  const saying = say(ann, chat, texts[3] ?? '');
  await eventually(async () =>
    expect(await statusOf(ann, texts[3] ?? '')).toBe(MessageStatus.sending),
  );
  tell();
  expect(await saying).toMatchObject({ status: true });
  for (const text of texts)
    await eventually(async () => expect(await statusOf(ann, text)).toBe(MessageStatus.sent));
  vi.setSystemTime(Date.now() + 86_400_000);
  await bob.enterCircle(peers.relayUrl);
  await readsIn(bob, chat, ['Before', ...texts]);
  for (const person of [ann, bob])
    expect(await linesIn(person, chat, 'text')).toEqual(['Before', ...texts]);
  expect(await linesIn(cid, chat, 'text')).toEqual(['Before']);
});

test('what waits is not for somebody who has joined since, nor is it told when it is deleted', async ({
  ann,
  bob,
  cid,
  peers,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob], [bob]);
  await meet(bob, cid);
  relay.goAway();
  await say(ann, chat, 'Between us');
  await say(ann, chat, 'Never said');
  const { groups, messages } = ann.core;
  const [newest] = await messages.loadMessagesFromDB({ groupId: chat.privateGroupId });
  const ids = [newest?.messageId ?? ''];
  expect(await groups.chat.deleteMLSGroupMessages(ids, chat, true)).toMatchObject({ status: true });

  await add(bob, chat, cid);
  await join(cid, chat);
  await haveSentKeys(chat, bob, cid);
  await say(bob, chat, 'Welcome');
  const before = envelopesOn(peers);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  relay.comeBack();
  await eventually(async () =>
    expect(await statusOf(ann, 'Between us')).toBe(MessageStatus.failed),
  );
  await eventually(async () =>
    expect(await linesIn(ann, chat, 'text')).toEqual(['Welcome', 'Between us']),
  );
  await say(ann, chat, 'Hello, Cid');
  for (const person of [bob, cid]) await readsIn(person, chat, ['Welcome', 'Hello, Cid']);
  // Beside what she says, Ann sends her key package, and passes on Bob's.
  expect(envelopesOn(peers)).toBe(before + 3);
});

test.for([
  ['is silent', false],
  ['is gone', true],
])(
  'what is deleted for all while the relay %s goes here at once, and there later',
  async ([, isGone], { ann, bob, relay }) => {
    await ann.enterCircle(relay.url);
    const chat = await startGroup(ann, [bob]);
    await say(ann, chat, 'Oops');
    await say(ann, chat, 'Hi');
    await readsIn(bob, chat, ['Oops', 'Hi']);
    const [, oops] = await ann.core.messages.loadMessagesFromDB({
      groupId: chat.privateGroupId,
      messageTypes: ['text'],
    });
    relay.toRelay = () => undefined;
    if (isGone) relay.goAway();
    await expect(
      ann.core.groups.chat.deleteMLSGroupMessages([oops?.messageId ?? ''], chat, true),
    ).rejects.toMatchObject({ name: 'LateChangeError' });
    expect(await linesIn(ann, chat, 'text')).toEqual(['Hi']);
    expect(await linesIn(bob, chat, 'text')).toEqual(['Oops', 'Hi']);

    await ann.restartApp();
    relay.comeBack();
    relay.be('calm');
    await ann.enterCircle(relay.url);
    await readsIn(bob, chat, ['Hi']);
    const { groups } = ann.core;
    const record = groups.getPrivateGroupNotifier(chat.privateGroupId);
    await vi.waitFor(() => expect(record.value.deletions).toEqual([]));
  },
);

test('whoever deletes something right after the start waits for the relay', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  const { eventId } = await say(ann, chat, 'Oops');
  await readsIn(bob, chat, ['Oops']);
  await ann.restartApp();
  const { groups } = ann.core;
  expect(groups.hasCaughtUp(chat)).toBe(false);
  const deleting = groups.chat.deleteMLSGroupMessages([eventId], chat, true);
  expect(await deleting).toMatchObject({ status: true });
  await readsIn(bob, chat, []);
});

test('what the relay refuses to delete stays here, too', async ({ ann, bob, relay }) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  const { eventId } = await say(ann, chat, 'Hi');
  relay.toRelay = (frame, answer) => {
    if (!isGroupEvent(frame)) return frame;
    answer('OK', frame[1].id, false, 'blocked: not you');
    return undefined;
  };
  const { groups } = ann.core;
  const deleting = groups.chat.deleteMLSGroupMessages([eventId], chat, true);
  expect(await deleting).toMatchObject({ status: false, message: 'blocked: not you' });
  expect(await linesIn(ann, chat, 'text')).toEqual(['Hi']);
  expect(groups.getPrivateGroupNotifier(chat.privateGroupId).value.deletions).toEqual([]);
});

test('whoever thinks that something is gone for all learns that the relay has refused it later', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  const { eventId } = await say(ann, chat, 'Hi');
  await readsIn(bob, chat, ['Hi']);
  relay.toRelay = (frame, answer) => {
    if (!isGroupEvent(frame)) return frame;
    setTimeout(() => answer('OK', frame[1].id, false, 'blocked: not you'), 4000);
    return undefined;
  };
  const deleting = ann.core.groups.chat.deleteMLSGroupMessages([eventId], chat, true);
  await expect(deleting).rejects.toMatchObject({ name: 'LateChangeError' });
  expect(await noticesIn(ann, chat)).not.toContainEqual({ kind: 'notDeleted' });
  await vi.waitFor(
    async () => expect(await noticesIn(ann, chat)).toContainEqual({ kind: 'notDeleted' }),
    5000,
  );
});

test('a message that cannot be encrypted has failed', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const told = vi.spyOn(ann.callBacks.groups, 'groupMessageUpdateCallBack');
  await ann.core.circle.engine.deleteGroup(chat.mlsGroupId ?? new Uint8Array());
  expect(await say(ann, chat, 'Hi')).toMatchObject({ status: false });
  expect(told).toHaveBeenCalledWith(
    expect.objectContaining({ status: MessageStatus.failed }),
    expect.any(String),
  );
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
