import { expect, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  join,
  keysOf,
  meet,
  nobody,
  noticesIn,
  readsIn,
  say,
  sees,
  startChat,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { GIFT_WRAP } from '../../../../nostr/codecs/chats/Nip59.ts';
import { GOODBYE } from '../../../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../../../nostr/Event.ts';
import { inTime } from '../../../../platform/threads/inTime.ts';

/** In milliseconds: a machine may have more to do than this test. */
const PATIENCE = 20_000;

test('as many people as fit are invited through the relay, and for more it is said how many fit', {
  timeout: 90_000,
}, async ({ ann, bob, peers }) => {
  await meet(ann, bob);
  const others = [...(await meetCrowd(ann, 88)), ...keysOf([bob])];
  const before = peers.relay.events().length;
  const tooLarge = { name: 'LargeGroupError', message: expect.stringMatching(/^7[78]$/) };
  await expect(startChoir(ann, others)).rejects.toMatchObject(tooLarge);
  expect(peers.relay.events()).toHaveLength(before);

  const choir = await startChoir(ann, others.slice(-76));
  expect(choir.members).toHaveLength(77);
  await join(bob, choir);
  await say(bob, choir, 'La');
  await readsIn(ann, choir, ['La']);
  expect(await noticesIn(ann, choir)).toEqual([{ kind: 'groupStarted' }]);
});

test('a busy relay gets a few invitations, and all of them soon after', async ({
  ann,
  peers,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const others = await meetCrowd(ann, 12);
  const invited = new Set<string>();
  relay.toRelay = (frame, answer) => {
    const [, { id, kind, tags }] = frame;
    if (kind !== GIFT_WRAP) return frame;
    invited.add(tags[0][1]);
    answer('OK', id, false, 'error: busy');
  };
  await startChoir(ann, others);
  expect(invited.size).toBe(4);

  relay.toRelay = (frame) => frame;
  const wraps = () => peers.relay.events().filter(({ kind }) => kind === GIFT_WRAP);
  await vi.waitFor(() => expect(wraps()).toHaveLength(12), PATIENCE);
});

test('a new chat opens soon also where the relay is silent, and the invitation goes later', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await meet(ann, bob);
  relay.toRelay = () => undefined;
  const chat = await inTime(startChat(ann, bob), 10_000);
  if (!chat) throw new Error('The chat does not open');
  expect(bob.core.groups.groups.size).toBe(0);
  relay.be('calm');
  await join(bob, chat);
  await areTogether(chat, ann, bob);
});

test('nothing counts as sent to somebody whom the relay refuses to invite, until it takes the invitation', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await meet(ann, bob);
  relay.toRelay = () => undefined;
  const chat = await startChat(ann, bob);
  relay.toRelay = (frame, answer) => {
    if (frame[1].kind !== GIFT_WRAP) return frame;
    answer('OK', frame[1].id, false, 'blocked: no strangers');
  };
  const notInvited = { kind: 'notInvited', people: keysOf([bob]) };
  const isToldOnce = async () =>
    expect(await noticesIn(ann, chat)).toEqual([{ kind: 'chatStarted' }, notInvited]);
  await vi.waitFor(isToldOnce, PATIENCE);
  expect(await say(ann, chat, 'Hello?')).toMatchObject({ status: false });
  await isToldOnce();

  relay.be('wants it slower');
  expect(await say(ann, chat, 'Hello')).toMatchObject({ status: true });
  await join(bob, chat);
  await readsIn(bob, chat, ['Hello']);
});

test('whoever is added while the relay is busy is invited soon after', async ({
  ann,
  bob,
  cid,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  const group = await startGroup(ann, [bob]);
  await meet(ann, cid);
  let isBusy = true;
  relay.toRelay = (frame, answer) => {
    const [, { id, kind }] = frame;
    if (!isBusy || kind !== GIFT_WRAP) return frame;
    isBusy = false;
    answer('OK', id, false, 'error: busy');
    return undefined;
  };
  await add(ann, group, cid);
  expect(isBusy).toBe(false);
  await join(cid, group);
  await areTogether(group, ann, bob, cid);
});

async function startChoir({ core, signer }: Person, members: string[]) {
  const choir = { name: 'Choir', members, admins: [signer.publicKey] };
  const group = await core.groups.createMLSGroup(choir, nobody);
  if (!group) throw new Error('Somebody has no key package');
  return group;
}

/** Lets somebody know the key packages of many people, who are never there. Returns their public keys. */
async function meetCrowd({ core }: Person, count: number): Promise<string[]> {
  const crowd = await Promise.all(Array.from({ length: count }, () => newSigner()));
  for (const { publicKey } of crowd) {
    const made = await core.circle.engine.createKeyPackageForEvent(publicKey, [], '', 1000);
    await core.groups.inviteLinks.handleOneTimeInviteLink(made.encoded_key_package, [], publicKey);
  }
  return crowd.map(({ publicKey }) => publicKey);
}

test('somebody is removed from all groups that the user may change, and their chat of two stays', async ({
  ann,
  bob,
  cid,
}) => {
  const [chat, trip, choir] = [
    await startGroup(ann, [bob]),
    await startGroup(ann, [bob, cid]),
    await startGroup(cid, [ann, bob]),
  ];
  await ann.core.groups.removeFromAll(bob.signer.publicKey);
  await sees(cid, trip, [ann, cid]);
  await sees(ann, chat, [ann, bob]);
  await sees(ann, choir, [ann, bob, cid]);
});

test('whoever leaves all groups ends none of them, and says goodbye in those that they can’t leave', async ({
  ann,
  bob,
  cid,
}) => {
  const [chat, trip, choir] = [
    await startGroup(ann, [bob]),
    await startGroup(ann, [bob, cid]),
    await startGroup(bob, [ann, cid]),
  ];
  await bob.core.groups.leaveAll();
  await sees(cid, trip, [ann, cid]);
  await sees(ann, chat, [ann, bob]);
  const goodbye = { kind: 'saidGoodbye', people: keysOf([bob]) };
  for (const kept of [chat, choir])
    await vi.waitFor(async () => expect(await noticesIn(ann, kept)).toContainEqual(goodbye));
  await sees(ann, choir, [ann, bob, cid]);
});

test('a member who says goodbye in a group, and stays, is not taken for gone', async ({
  ann,
  bob,
  cid,
}) => {
  const trip = await startGroup(ann, [bob, cid]);
  const { groups } = bob.core;
  const there = groups.getPrivateGroupNotifier(trip.privateGroupId).value;
  await groups.chat.sendMessageToMLSGroup(there, await Event.from({ kind: GOODBYE }, bob.signer));
  await say(bob, trip, 'Psst');
  await readsIn(ann, trip, ['Psst']);
  expect((await noticesIn(ann, trip)).map(({ kind }) => kind)).not.toContain('saidGoodbye');
});
