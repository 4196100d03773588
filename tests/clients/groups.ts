import { expect, onTestFinished, vi } from 'vitest';
import { MessageStatus } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { type Notice, noticeContent } from '../../src/chatcore/chat/messages/noticeContent.ts';
import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { RelayKind } from '../../src/chatcore/common/network/RelayKind.ts';
import type { OKEvent } from '../../src/nostr/OKEvent.ts';
import type { Person } from './Person.ts';

/** In milliseconds: a machine may have more to do than this test. */
const PATIENCE = 20_000;

/** Chooses no key package. */
export const nobody = async () => undefined;

/** As if they had shown each other the codes on their phones. */
export async function meet(...people: Person[]): Promise<void> {
  for (const person of people) {
    const { encodedKeyPackage, pubkey } =
      await person.core.groups.keyPackages.createPermanentKeyPackage();
    for (const other of people.filter((one) => one !== person)) {
      await other.core.groups.inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], pubkey);
    }
  }
}

/** Returns the same person on another phone, in the same circle. */
export async function onNewPhone(person: Person): Promise<Person> {
  const there = await person.onNewDevice();
  onTestFinished(() => there.leaveCircle());
  await there.enterCircle(person.core.circle.relay);
  return there;
}

/** Invites somebody to a chat of two, who has not joined yet. They have met. */
export async function startChat({ core, signer }: Person, other: Person): Promise<GroupDBISAR> {
  const chat = { name: 'Chat', members: keysOf([other]), admins: [signer.publicKey] };
  const made = await core.groups.createMLSGroup(chat, nobody);
  if (!made) throw new Error('There is no key package');
  return made;
}

/** The first one invites the others, who join. */
export async function startGroup(
  creator: Person,
  others: Person[],
  admins: Person[] = [],
): Promise<GroupDBISAR> {
  await meet(creator, ...others);
  const group = await creator.core.groups.createMLSGroup(
    { name: 'Trip', members: keysOf([creator, ...others]), admins: keysOf([creator, ...admins]) },
    nobody,
  );
  if (!group) throw new Error('There is no key package');
  for (const other of others) await join(other, group);
  await haveSentKeys(group, creator, ...others);
  return group;
}

/** Waits until they have sent their key packages, for tests that count what else comes to the relay. */
export async function haveSentKeys(
  { privateGroupId }: GroupDBISAR,
  ...people: Person[]
): Promise<void> {
  for (const { core } of people) {
    const record = core.groups.getPrivateGroupNotifier(privateGroupId);
    await vi.waitUntil(() => !record.value.owesKeyPackage, PATIENCE);
  }
}

export async function add(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  ...added: Person[]
): Promise<void> {
  await core.groups.addMembersToPrivateGroup(privateGroupId, keysOf(added), nobody);
}

export async function remove(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  ...removed: Person[]
): Promise<void> {
  await core.groups.removeMembersFromPrivateGroup(privateGroupId, keysOf(removed));
}

export async function rename(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  name: string,
): Promise<void> {
  await core.groups.updatePrivateGroupName(privateGroupId, name);
}

export async function join({ core }: Person, { privateGroupId }: GroupDBISAR): Promise<void> {
  await vi.waitUntil(() => core.groups.groups.has(privateGroupId), PATIENCE);
  const { status, message } = await core.groups.joinGroup(privateGroupId);
  if (!status) throw new Error(message);
}

export async function leave({ core }: Person, { privateGroupId }: GroupDBISAR): Promise<void> {
  const { status, message } = await core.groups.leaveGroup(privateGroupId);
  if (!status) throw new Error(message);
}

/** Resolves when the relay has answered, or is not there. Somebody who has just joined first reads what came before. */
export async function say(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  content: string,
): Promise<OKEvent> {
  const { chat } = core.groups;
  const message = { privateGroupId, type: 'text', content } as const;
  const event = await chat.getSendPrivateGroupMessageEvent(message);
  const answer = await chat.sendPrivateGroupMessage(message, event);
  const isThere = () => core.circle.connect.relays([RelayKind.circleRelay]).length > 0;
  if (!answer.isUnanswered || !isThere()) return answer;
  const status = async () => (await core.messages.loadMessageDBFromDB(event.id))?.status;
  await vi.waitUntil(async () => (await status()) !== MessageStatus.sending, PATIENCE);
  return { eventId: event.id, status: (await status()) === MessageStatus.sent, message: '' };
}

/** Waits until somebody reads exactly these texts in the group, in any order. */
export async function readsIn(person: Person, group: GroupDBISAR, texts: string[]): Promise<void> {
  const read = async () => (await linesIn(person, group, 'text')).sort();
  await vi.waitFor(async () => expect(await read()).toEqual(texts.toSorted()), PATIENCE);
}

/** Waits until somebody knows that these are the members. */
export async function sees(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  people: Person[],
): Promise<void> {
  const { groups } = core;
  const members = () => [...groups.getPrivateGroupNotifier(privateGroupId).value.members].sort();
  await vi.waitFor(() => expect(members()).toEqual(keysOf(people).sort()), PATIENCE);
}

/** Waits until somebody reads this name above the group. */
export async function isNamed(
  { core }: Person,
  { privateGroupId }: GroupDBISAR,
  name: string,
): Promise<void> {
  const group = core.groups.getPrivateGroupNotifier(privateGroupId);
  await vi.waitFor(() => expect(group.value.name).toBe(name), PATIENCE);
}

/** Waits until all of them know of each other, and read what each of them writes. */
export async function areTogether(group: GroupDBISAR, ...people: Person[]): Promise<void> {
  for (const person of people) await sees(person, group, people);
  const texts = people.map((_, i) => `from ${i}`);
  for (const [i, person] of people.entries()) await say(person, group, `from ${i}`);
  const all = expect.arrayContaining(texts);
  for (const person of people)
    await vi.waitFor(
      async () => expect(await linesIn(person, group, 'text')).toEqual(all),
      PATIENCE,
    );
}

/** What the app has told somebody in the group. */
export async function noticesIn(person: Person, group: GroupDBISAR): Promise<Notice[]> {
  const lines = await linesIn(person, group, 'system');
  return lines.flatMap((line) => noticeContent.read(line) ?? []);
}

/** What people have written, or the notices as they are stored. */
export async function linesIn(
  { core }: Person,
  { privateGroupId: groupId }: GroupDBISAR,
  type: 'text' | 'system',
): Promise<string[]> {
  const window = { groupId, messageTypes: [type], since: 0 };
  const messages = await core.messages.loadMessagesFromDB(window);
  return messages.map(({ decryptContent }) => decryptContent);
}

export function keysOf(people: Person[]): string[] {
  return people.map(({ signer }) => signer.publicKey);
}
