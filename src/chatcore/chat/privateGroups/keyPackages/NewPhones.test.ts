import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import {
  areTogether,
  join,
  onNewPhone,
  say,
  startChat,
  startGroup,
} from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../../../nostr/Event.ts';
import { Unreadable } from '../../../../nostr/Unreadable.ts';
import { update } from '../../../common/database/recordType.ts';
import { GroupDBISAR } from '../GroupDBISAR.ts';
import { KeyPackageDBISAR } from './KeyPackageDBISAR.ts';

const PATIENCE = 20_000;

/** On everybody's clock. */
function sleep(hours: number): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
}

async function startFriendship(ann: Person, bob: Person): Promise<GroupDBISAR> {
  const chat = await startGroup(ann, [bob]);
  await areTogether(chat, ann, bob);
  return chat;
}

/** Whether somebody reads in the chat that the other one has a new phone. */
function readsOfNewPhone({ core }: Person, { privateGroupId }: GroupDBISAR): Promise<boolean> {
  const { groups } = core;
  return groups.chatsOfTwo.hasNewPhone(groups.getPrivateGroupNotifier(privateGroupId).value);
}

test.for(['before', 'after'])(
  'whoever writes to a lost phone reads of the new one: it comes %s that',
  async (moment, { ann, bob }) => {
    const chat = await startFriendship(ann, bob);
    const { relay } = bob.core.circle;
    const newBob = await bob.onNewDevice();
    onTestFinished(() => newBob.leaveCircle());
    await bob.leaveCircle();
    sleep(2);
    if (moment === 'before') await newBob.enterCircle(relay);
    await say(ann, chat, 'Are you coming?');
    if (moment === 'after') await newBob.enterCircle(relay);
    await vi.waitUntil(() => readsOfNewPhone(ann, chat), PATIENCE);
    const next = await startChat(ann, newBob);
    await join(newBob, next);
    await areTogether(next, ann, newBob);
  },
);

test('in a chat from an earlier version, too, whoever writes can learn of a new phone', async ({
  ann,
  bob,
  peers,
}) => {
  const chat = await startFriendship(ann, bob);
  const { database } = ann.core.circle;
  await database.write(update(KeyPackageDBISAR, { event: '' }, ''));
  await bob.core.circle.database.write(update(GroupDBISAR, { hasSentKeyPackage: false }, ''));
  await bob.restartApp();
  await bob.enterCircle(peers.relayUrl);
  await say(bob, chat, 'Hi');
  const isSigned = "WHERE event <> ''";
  await vi.waitUntil(
    async () => (await database.find(KeyPackageDBISAR, isSigned)).length,
    PATIENCE,
  );
});

test('a laptop is taken for a new phone once at most, and until the phone is heard of', async ({
  ann,
  bob,
}) => {
  const chat = await startFriendship(ann, bob);
  const laptop = await onNewPhone(bob);
  const asking = vi.spyOn(bob.core.groups, 'handleQuestionForNewPhone');
  const answering = vi.spyOn(bob.core.groups.keyPackages, 'getKeyPackageEventForGroup');
  sleep(24);
  await say(ann, chat, 'Are you coming?');
  await vi.waitUntil(() => asking.mock.settledResults.length, PATIENCE);
  expect(answering).not.toHaveBeenCalled(); // the chat is on this phone
  await vi.waitUntil(() => readsOfNewPhone(ann, chat), PATIENCE);
  sleep(24);
  await say(bob, chat, 'Yes');
  await vi.waitUntil(async () => !(await readsOfNewPhone(ann, chat)), PATIENCE);
  const { chatsOfTwo } = ann.core.groups;
  const { privateGroupId } = chat;
  expect(await chatsOfTwo.find(bob.signer.publicKey)).toMatchObject({ privateGroupId });

  sleep(24);
  const hearing = vi.spyOn(ann.core.groups, 'handleKeyPackageEvent');
  await laptop.enterCircle(laptop.core.circle.relay);
  await say(ann, chat, 'And today?');
  await vi.waitUntil(() => hearing.mock.settledResults.length, PATIENCE);
  expect(await readsOfNewPhone(ann, chat)).toBe(false);
});

test('a new phone tells strangers nothing, and each friend only once', async ({
  ann,
  bob,
  cid,
}) => {
  await startFriendship(ann, bob);
  const newBob = await onNewPhone(bob);
  const [known] = await ann.core.groups.keyPackages.store.getAvailableLocalKeyPackages(
    bob.signer.publicKey,
  );
  const signed = Event.fromJson(JSON.parse(known?.event ?? ''));
  const forged = { ...signed, content: signed.content.replace(/.$/, '0') };
  const sending = vi.spyOn(newBob.core.circle.connect, 'sendEvent');
  const ask = async (...keyPackages: Event[]) => {
    const question = Nip104.encodeMembersKeyPackages(keyPackages, cid.signer);
    const handle = () => newBob.core.groups.handleQuestionForNewPhone(question);
    await Promise.all([handle(), handle()]);
  };
  const others = await cid.core.groups.keyPackages.getKeyPackageEventForGroup();
  // Relays may have this one for everybody.
  const { engine } = bob.core.circle;
  const made = await engine.createKeyPackageForEvent(bob.signer.publicKey, [], 'Other app', 60);
  const ofOtherApp = await Nip104.encodeKeyPackageEvent(
    { encodedKeyPackage: made.encoded_key_package, tags: made.tags },
    bob.signer,
  );
  for (const keyPackages of [[], [others], [forged], [ofOtherApp]]) await ask(...keyPackages);
  // A question that fails in another way would be read again for ever.
  const profile = await Event.from({ kind: 0, content: '{"name":"Bob"}' }, bob.signer);
  const damaged = await Event.from({ ...signed, content: 'damaged' }, bob.signer);
  for (const other of [profile, damaged]) await expect(ask(other)).rejects.toThrow(Unreadable);
  expect(sending).not.toHaveBeenCalled();
  await ask(signed);
  await vi.waitUntil(() => sending.mock.settledResults.length);
  expect(sending).toHaveBeenCalledTimes(1);
});
