import { bytesToHex } from '@noble/hashes/utils.js';
import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  add,
  areTogether,
  isNamed,
  join,
  keysOf,
  meet,
  nobody,
  noticesIn,
  readsIn,
  rename,
  say,
  startChat,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { anyGroup, falseGroup } from '../../../../../tests/support/falseGroup.ts';
import { Phone, type TestGroup } from '../../../../../tests/support/Phone.ts';
import { startExtension } from '../../../../mls/worker/openWelcome.ts';
import { encodeWelcome, welcomeMessage } from '../../../../mls/worker/WelcomeMessage.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { GROUP_EVENT, Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { UserDBISAR } from '../../../account/UserDBISAR.ts';
import { put } from '../../../common/database/recordType.ts';
import { newMessage } from '../../messages/MessageDBISAR.ts';
import { GroupDBISAR, newGroup } from '../GroupDBISAR.ts';

const PATIENCE = 20_000;

test('an invitation that waits is replaced by nobody else, whose own is shown once it is deleted', async ({
  ann,
  bob,
}) => {
  const group = await invite(ann, bob);
  const { groups } = bob.core;
  const { privateGroupId } = group;
  const shown = () => groups.getPrivateGroupNotifier(privateGroupId).value;
  const stranger = await Phone.create();
  groups.muteGroup(privateGroupId);
  await inviteFalsely(stranger, bob, idsOf(group), ann);
  await vi.waitUntil(() => shown().otherInvitations.length, PATIENCE);
  expect(shown()).toMatchObject({ mute: true, adminPubkeys: keysOf([ann]) });

  await groups.deleteInvitation(privateGroupId);
  expect(shown()).toMatchObject({ mute: false, adminPubkeys: [stranger.publicKey] });
  const isKnown = () => bob.core.account.userCache.has(stranger.publicKey);
  expect(isKnown()).toBe(true);
  await groups.deleteInvitation(privateGroupId);
  expect(groups.groups.has(privateGroupId)).toBe(false);
  expect(isKnown()).toBe(false);
  expect(
    await bob.core.circle.database.find(UserDBISAR, 'WHERE pubKey = ?', [stranger.publicKey]),
  ).toEqual([]);
});

test('whoever was invited by the user brings them into nobody else’s group', async ({
  ann,
  bob,
}) => {
  const friend = await inviteProgram(bob);
  const { groups } = bob.core;
  const group = await invite(ann, bob);
  const { privateGroupId } = group;
  await inviteFalsely(friend, bob, idsOf(group), ann);
  const shown = () => groups.getPrivateGroupNotifier(privateGroupId).value;
  await vi.waitUntil(() => shown().otherInvitations.length, PATIENCE);
  // This waits for its turn, and deletes nothing once the user has joined.
  await groups.deleteInvitation(privateGroupId);
  expect(shown().adminPubkeys).toEqual([friend.publicKey]);
});

test('whoever was invited by the user brings them into one chat, and asks about all others', async ({
  ann,
  bob,
}) => {
  const friend = await inviteProgram(bob);
  const { groups } = bob.core;
  const before = groups.myGroups.size;
  const ids = [1, 2, 3, 4].map((i) => ({
    id: new Uint8Array(32).fill(i),
    nostrId: `${i}`.repeat(64),
  }));
  await Promise.all(ids.map((one) => inviteFalsely(friend, bob, one, ann)));
  await vi.waitUntil(() => groups.groups.size === before + ids.length, PATIENCE);
  // This waits for its turn, and deletes no chat in which the user is.
  for (const { id } of ids) await groups.deleteInvitation(bytesToHex(id));
  expect([groups.groups.size, groups.myGroups.size]).toEqual([before + 1, before + 1]);
});

test('the line of an invitation stands above a text of the same second', async ({ ann, bob }) => {
  const { privateGroupId: groupId } = await invite(ann, bob);
  const { groups, messages } = bob.core;
  const { updateTime: createTime } = groups.getPrivateGroupNotifier(groupId).value;
  const sender = ann.signer.publicKey;
  await messages.addMessage(newMessage({ messageId: '1', groupId, sender, createTime }));
  const shown = await messages.loadMessagesFromDB({ groupId });
  expect(shown.map(({ type }) => type)).toEqual(['text', 'system']); // the newest first
});

test('the line of an invitation stands above what waited with it for the relay', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await meet(ann, bob);
  relay.goAway();
  const chat = await startChat(ann, bob);
  await say(ann, chat, 'Hello');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  relay.comeBack();
  await join(bob, chat);
  await readsIn(bob, chat, ['Hello']);
  const shown = await bob.core.messages.loadMessagesFromDB({ groupId: chat.privateGroupId });
  expect(shown.map(({ type }) => type)).toEqual(['text', 'system']); // the newest first
});

test('a false group in the way is named, and after it the true one can be joined', async ({
  ann,
  bob,
  peers,
}) => {
  const group = await invite(ann, bob);
  const stranger = await Phone.create();
  const trap = { ...idsOf(group), id: new Uint8Array(32) };
  await inviteFalsely(stranger, bob, trap, ann);
  const trapId = '00'.repeat(32);
  const { groups } = bob.core;
  await vi.waitUntil(() => groups.groups.has(trapId), PATIENCE);
  await groups.joinGroup(trapId);
  await bob.core.account.saveUserToDB(stranger.publicKey, { name: 'Mallory' });
  await say(ann, group, 'Where are you?');
  const sent = peers.relay.events().filter(({ kind }) => kind === GROUP_EVENT);
  const { seenEventIds } = bob.core.circle.eventCache;
  await vi.waitUntil(() => sent.every(({ id }) => seenEventIds.has(id)), PATIENCE);

  await bob.core.messages.deleteGroupMessagesFromDB(trapId); // "Delete for me"
  const joining = groups.joinGroup(group.privateGroupId);
  await expect(joining).rejects.toMatchObject({ name: 'ChatInTheWayError', message: 'Mallory' });
  const shownAgain = groups.getPrivateGroupNotifier(trapId).value;
  expect(await noticesIn(bob, shownAgain)).toEqual([{ kind: 'chatStarted' }]);
  await groups.leaveGroup(trapId);
  await join(bob, group);
  await readsIn(bob, group, ['Where are you?']);
  await areTogether(group, ann, bob);
});

test('whoever two admins invite at once reads on, whichever of them they follow', async ({
  ann,
  bob,
  cid,
  dan,
  relay,
}) => {
  await bob.enterCircle(relay.url);
  const group = await startGroup(ann, [bob, cid], [bob, cid]);
  await meet(bob, cid, dan);
  // Bob does not hear that Cid has invited Dan. Of the two his invitation counts.
  relay.toClient = (frame) => (frame[2]?.kind === GROUP_EVENT ? [] : [frame]);
  await add(cid, group, dan);
  await join(dan, group);
  await cid.leaveCircle();
  await add(bob, group, dan);
  await rename(bob, group, 'With Dan');
  await isNamed(ann, group, 'With Dan');
  await say(ann, group, 'Welcome');
  await readsIn(dan, group, ['Welcome']);
});

test('strangers who send hundreds of invitations keep out nobody, and what had no room comes later', async ({
  ann,
  bob,
  cid,
  dan,
  peers,
}) => {
  onTestFinished(() => void vi.useRealTimers());
  const first = await invite(cid, bob);
  await startGroup(ann, [bob]);
  const now = currentUnixTimestampSeconds();
  const stranger = await Phone.create();
  const welcomeEventString = JSON.stringify(Event.toJson(stranger.welcomeEvent(new Uint8Array())));
  const rows = Array.from({ length: 99 }, (_, i) => {
    const values = { mlsGroupId: new Uint8Array(32), members: [stranger.publicKey] };
    return newGroup({ privateGroupId: `${i}`, updateTime: now + 5, welcomeEventString, ...values });
  });
  await bob.core.circle.database.write(put(GroupDBISAR, ...rows));
  await bob.enterCircle(peers.relayUrl);
  vi.useFakeTimers({ toFake: ['Date'], now: (now + 10) * 1000 });

  const isInvited = ({ privateGroupId }: GroupDBISAR) => bob.core.groups.groups.has(privateGroupId);
  const second = await invite(dan, bob);
  expect([isInvited(first), bob.core.groups.groups.size]).toEqual([false, 101]);
  await invite(ann, bob); // a friend's needs nobody else's place
  expect([isInvited(second), bob.core.groups.groups.size]).toEqual([true, 102]);

  for (const id of ['1', '2']) await bob.core.groups.deleteInvitation(id);
  await vi.waitUntil(() => isInvited(first), PATIENCE);
  await join(bob, first);
  await areTogether(first, bob, cid);
});

test('an invitation from a clock that was a year ahead gives way to the next one', async ({
  ann,
  bob,
}) => {
  const stranger = await Phone.create();
  const times = () => [...bob.core.groups.groups.values()].map(({ value }) => value.welcomeTime);
  const now = currentUnixTimestampSeconds();
  for (const time of [now + 365 * 86_400, now]) {
    await inviteFalsely(stranger, bob, anyGroup, ann, time);
    await vi.waitFor(() => expect(times()).toEqual([time]), PATIENCE);
  }
});

/** Begins a chat with somebody who has a program of their own. */
async function inviteProgram({ core: { groups }, signer }: Person): Promise<Phone> {
  const friend = await Phone.create();
  await groups.inviteLinks.handleOneTimeInviteLink(friend.keyPackage, [], friend.publicKey);
  const chat = { name: 'Chat', members: [friend.publicKey], admins: [signer.publicKey] };
  await groups.createMLSGroup(chat, nobody);
  return friend;
}

/** The invitation has come, and waits. */
async function invite(inviter: Person, invited: Person): Promise<GroupDBISAR> {
  await meet(inviter, invited);
  const group = await inviter.core.groups.createMLSGroup(
    { name: 'Trip', members: keysOf([inviter, invited]), admins: keysOf([inviter]) },
    nobody,
  );
  if (!group) throw new Error('There is no key package');
  await vi.waitUntil(() => invited.core.groups.groups.has(group.privateGroupId), PATIENCE);
  return group;
}

function idsOf({ groupId, mlsGroupId }: GroupDBISAR): TestGroup {
  if (!mlsGroupId) throw new Error('The group has no keys');
  return { id: mlsGroupId, nostrId: groupId };
}

/** Into a group of the stranger's own, with a later date than all others unless another one is given. */
async function inviteFalsely(
  stranger: Phone,
  invited: Person,
  ids: TestGroup,
  messenger: Person,
  startedAt = currentUnixTimestampSeconds() + 60,
): Promise<void> {
  const { keyPackages } = invited.core.groups;
  const { encodedKeyPackage } = await keyPackages.createPermanentKeyPackage();
  const start = startExtension(startedAt);
  const { welcome, tree } = await falseGroup(stranger, encodedKeyPackage, ids, [start]);
  const message = { welcome: encodeWelcome(await welcomeMessage(welcome, tree)), relays: [] };
  const event = Nip104.encodeWelcomeEvent(message, stranger);
  const receiver = invited.signer.publicKey;
  const { circle } = messenger.core;
  const wrap = await Nip17.encode(event, { receiver }, stranger.signer, circle.needs.nostr);
  await circle.connect.sendEvent(wrap, { toRelays: [circle.relay] });
}
