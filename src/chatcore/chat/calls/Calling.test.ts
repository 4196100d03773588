import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { areTogether, say, startGroup } from '../../../../tests/clients/groups.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { isGroupEvent } from '../../../../tests/support/MoodyRelay.ts';
import type { SignalingState } from '../../../nostr/codecs/chats/Nip100.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import { Event } from '../../../nostr/Event.ts';
import { CALL_SIGNAL } from '../../../nostr/signedKinds.ts';
import { put } from '../../common/database/recordType.ts';
import type { GroupDBISAR } from '../privateGroups/GroupDBISAR.ts';
import { CallMessage, CallMessageState, callContent } from './CallMessage.ts';

const offer = JSON.stringify({ sdp: 'v=0', type: 'offer', media: 'audio' });

interface Written {
  type: SignalingState;
  offerId?: string;
  content?: string;
}

/** Whatever somebody's own program writes. */
async function signal(
  from: Person,
  to: Person,
  group: GroupDBISAR,
  { type, offerId = 'call', content = offer }: Written,
): Promise<void> {
  const { privateGroupId } = group;
  const tags = Object.entries({ type, p: to.signer.publicKey, e: offerId, h: privateGroupId });
  const event = await Event.from({ kind: CALL_SIGNAL, tags, content }, from.signer);
  await from.core.groups.chat.sendMessageToMLSGroup(group, event);
}

/** All signals that somebody's calls hear of, and whatever was written before `end` has come. */
function listen({ callBacks }: Person): () => string[] {
  const heard = vi.spyOn(callBacks.calls, 'callSignalCallBack');
  return () => heard.mock.calls.map(([{ offerId, state }]) => `${state} ${offerId}`);
}

const messagesIn = ({ core }: Person, { privateGroupId: groupId }: GroupDBISAR) =>
  core.messages.loadMessagesFromDB({ groupId, messageTypes: ['text', 'call'] });

async function hears(person: Person, group: GroupDBISAR, text: string): Promise<void> {
  const texts = async () => (await messagesIn(person, group)).map((one) => one.decryptContent);
  await eventually(async () => expect(await texts()).toContain(text));
}

test('an offer rings once, and not when it makes no sense', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const heard = listen(bob);
  const beginning: Written[] = [
    { type: 'offer', content: 'no JSON' },
    { type: 'offer', content: '{"media": "audio"}' },
    { type: 'offer', content: '["sdp"]' },
    { type: 'offer', offerId: 'first' },
    { type: 'offer', offerId: 'first' },
  ];
  for (const one of beginning) await signal(ann, bob, chat, one);
  await eventually(() => expect(heard()).toEqual(['offer first'])); // it does not ring when its end comes with it
  const end: Written[] = [
    { type: 'disconnect', offerId: 'first', content: 'no JSON' },
    { type: 'offer', offerId: 'first' },
    { type: 'offer', offerId: 'large', content: offer.replace('v=0', 'v'.repeat(1_000_000)) },
    { type: 'offer', offerId: 'last' },
  ];
  for (const one of end) await signal(ann, bob, chat, one);
  await eventually(() => expect(heard()).toContain('offer last'));
  expect(heard()).toEqual(['offer first', 'disconnect first', 'offer last']);
});

test('no signal changes or hides what somebody writes', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const { eventId } = await say(bob, chat, 'I was there');
  await hears(ann, chat, 'I was there');
  for (const type of ['offer', 'disconnect'] as const) {
    const content = JSON.stringify({ reason: 'hangUp', sdp: 'v=0' });
    await signal(ann, bob, chat, { type, offerId: eventId, content });
  }
  const { groups } = ann.core;
  const { privateGroupId } = chat;
  const question = { privateGroupId, type: 'text', content: 'Were you?' } as const;
  const event = await groups.chat.getSendPrivateGroupMessageEvent(question);
  const content = '{"reason": "hangUp"}';
  await signal(ann, bob, chat, { type: 'disconnect', offerId: event.id, content });
  await groups.chat.sendPrivateGroupMessage(question, event);
  await hears(bob, chat, 'Were you?');
  const texts = (await messagesIn(bob, chat)).map(({ decryptContent }) => decryptContent);
  expect(texts.sort()).toEqual(['I was there', 'Were you?']);
});

test('nobody makes the phones of a whole group ring, or speaks in the call of two others', async ({
  ann,
  bob,
  cid,
}) => {
  const trip = await startGroup(ann, [bob, cid]);
  const chat = await startGroup(ann, [bob]);
  await areTogether(trip, ann, bob, cid);
  const heard = listen(ann);
  await signal(bob, ann, chat, { type: 'offer', offerId: 'of two' });
  await eventually(() => expect(heard()).toEqual(['offer of two']));
  await signal(cid, ann, trip, { type: 'offer', offerId: 'of all' });
  await signal(cid, ann, trip, { type: 'answer', offerId: 'of two' });
  await signal(cid, ann, trip, { type: 'disconnect', offerId: 'of two' });
  await say(cid, trip, 'Hello?');
  await hears(ann, trip, 'Hello?');
  expect(heard()).toEqual(['offer of two']);
});

test('whoever opens the app long after two unanswered calls has them unread, and hears nothing', async ({
  peers,
  ann,
  bob,
}) => {
  const chat = await startGroup(ann, [bob]);
  const heard = listen(bob);
  await bob.leaveCircle();
  await signal(ann, bob, chat, { type: 'offer', offerId: 'given up' });
  const content = '{"reason": "timeout"}';
  await signal(ann, bob, chat, { type: 'disconnect', offerId: 'given up', content });
  await signal(ann, bob, chat, { type: 'offer' }); // and the app is closed
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  await bob.enterCircle(peers.relayUrl);
  await eventually(async () =>
    expect(await messagesIn(bob, chat)).toMatchObject([
      { type: 'call', read: false },
      { type: 'call', read: false },
    ]),
  );
  expect(heard()).toEqual(['disconnect given up']); // only an offer rings
  vi.useRealTimers();
});

test('a program that has called without end leaves some lines, and keeps nobody out of the circle', async ({
  ann,
  bob,
  peers,
}) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  const call = { privateGroupId, sender: bob.signer.publicKey, state: 2, media: 'audio' };
  const calls = Array.from({ length: 300 }, (_, i) => ({
    ...call,
    offerId: `call ${i}`,
    startTime: 1_700_000_000 + i,
  }));
  await ann.core.circle.database.write(put(CallMessage, ...calls));
  await ann.leaveCircle();
  await ann.enterCircle(peers.relayUrl);
  const lines = await ann.core.messages.loadMessagesFromDB({
    groupId: privateGroupId,
    messageTypes: ['call'],
  });
  expect(lines).toHaveLength(100);
  expect(lines[0]?.messageId).toBe('call 299');
  expect(await ann.core.circle.database.find(CallMessage)).toEqual([]);
});

test('whoever closed the app in the middle of a call reads how long it was', async ({
  ann,
  bob,
  peers,
}) => {
  const chat = await startGroup(ann, [bob]);
  await signal(ann, bob, chat, { type: 'offer' });
  const { privateGroupId } = chat;
  const place = { offerId: 'call', privateGroupId, receiver: ann.signer.publicKey };
  await eventually(async () =>
    expect(await bob.core.circle.database.find(CallMessage)).toHaveLength(1),
  );
  await bob.core.calling.send(place, 'answer', {});
  await bob.core.calling.areNoted();
  await bob.leaveCircle();
  await bob.enterCircle(peers.relayUrl);
  const outcome = async () =>
    (await messagesIn(bob, chat)).map((line) => callContent.read(line.decryptContent));
  expect(await outcome()).toEqual([{ state: CallMessageState.disconnect, media: 'audio' }]);
  const content = JSON.stringify({ reason: 'error', duration: 20_000 });
  await signal(ann, bob, chat, { type: 'disconnect', content });
  await eventually(async () => expect(await outcome()).toMatchObject([{ duration: 20_000 }]));
});

test('a call is over also when its answer comes while the user hangs up', async ({ ann, bob }) => {
  const chat = await startGroup(ann, [bob]);
  const { calling, circle, groups } = ann.core;
  const { privateGroupId } = chat;
  const place = { offerId: 'call', privateGroupId, receiver: bob.signer.publicKey };
  await calling.send(place, 'offer', JSON.parse(offer));
  const lines = () => messagesIn(ann, chat);
  groups.handlers.push({
    kinds: [CALL_SIGNAL],
    async read() {
      void calling.send(place, 'disconnect', { reason: 'hangUp', media: 'audio' });
      await eventually(async () => expect(await lines()).toHaveLength(1));
      return { writes: [], tell: () => {} };
    },
  });
  await signal(bob, ann, chat, { type: 'answer' });
  await say(bob, chat, 'Hello?');
  await hears(ann, chat, 'Hello?');
  expect(await circle.database.find(CallMessage)).toEqual([]);
});

test('a call arrives where the clock is an hour ahead', async ({ ann, bob }) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  const sending = vi.spyOn(ann.core.circle.connect, 'sendEvent');
  const place = { offerId: 'call', privateGroupId, receiver: bob.signer.publicKey };
  await ann.core.calling.send(place, 'offer', JSON.parse(offer));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  const isOver = sending.mock.calls.map(([event]) => Nip40.expired(event));
  vi.useRealTimers();
  expect(isOver).toEqual([false]);
});

test('a call that the relay never heard of leaves no line, whoever hangs up before', async ({
  ann,
  bob,
}) => {
  const chat = await startGroup(ann, [bob]);
  const { calling, groups } = ann.core;
  const place = {
    offerId: 'call',
    privateGroupId: chat.privateGroupId,
    receiver: bob.signer.publicKey,
  };
  const unheard = { eventId: '', status: false, message: 'Time Out' };
  vi.spyOn(groups.chat, 'sendMessageToMLSGroup').mockResolvedValueOnce(unheard);
  await Promise.all([
    calling.send(place, 'offer', JSON.parse(offer)),
    calling.send(place, 'disconnect', { reason: 'hangUp', media: 'audio' }),
  ]);
  await say(ann, chat, 'Did it ring?');
  await hears(bob, chat, 'Did it ring?');
  for (const person of [ann, bob])
    expect(await messagesIn(person, chat)).toMatchObject([{ type: 'text' }]);
});

test('a call rings also if the connection had died without a word', async ({ ann, bob, relay }) => {
  await ann.enterCircle(relay.url);
  const { privateGroupId } = await startGroup(ann, [bob]);
  const heard = listen(bob);
  relay.loseConnections();
  const place = { offerId: 'call', privateGroupId, receiver: bob.signer.publicKey };
  const answer = await ann.core.calling.send(place, 'offer', JSON.parse(offer));
  expect(answer).toMatchObject({ status: true });
  await eventually(() => expect(heard()).toEqual(['offer call']));
});

test('nobody rings for a call that was lost together with the connection', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const chat = await startGroup(ann, [bob]);
  const heard = listen(bob);
  const swallowed = new Promise<void>((resolve) => {
    relay.toRelay = (frame) => {
      if (!isGroupEvent(frame)) return frame;
      resolve();
      return undefined;
    };
  });
  const { privateGroupId } = chat;
  const place = { offerId: 'call', privateGroupId, receiver: bob.signer.publicKey };
  const sending = ann.core.calling.send(place, 'offer', JSON.parse(offer));
  await swallowed;
  relay.toRelay = (frame) => frame;
  relay.goAway();
  relay.comeBack();
  expect(await sending).toMatchObject({ status: false });
  await say(ann, chat, 'Did it ring?');
  await hears(bob, chat, 'Did it ring?');
  expect(heard()).toEqual([]);
});
