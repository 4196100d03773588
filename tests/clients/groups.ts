import { vi } from 'vitest';
import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { Person } from './Person.ts';

/** As if they had shown each other the codes on their phones. */
export async function meet(...people: Person[]): Promise<void> {
  for (const person of people) {
    const { encodedKeyPackage, pubkey } =
      await person.core.groups.keyPackages.createPermanentKeyPackage();
    for (const other of people.filter((one) => one !== person)) {
      const { inviteLinks } = other.core.groups;
      const { keyPackageId } = await inviteLinks.handleOneTimeInviteLink(
        encodedKeyPackage,
        [],
        pubkey,
      );
      await inviteLinks.recordScannedKeyPackageId(pubkey, keyPackageId);
    }
  }
}

/** The first one invites the others, who join. */
export async function startGroup(creator: Person, ...others: Person[]): Promise<GroupDBISAR> {
  await meet(creator, ...others);
  const members = [creator, ...others].map(({ signer }) => signer.publicKey);
  const group = await creator.core.groups.createMLSGroup(
    { name: 'Trip', members, admins: [creator.signer.publicKey] },
    async () => undefined,
  );
  if (!group) throw new Error('There is no key package');
  for (const other of others) await join(other, group);
  return group;
}

export async function join({ core }: Person, { privateGroupId }: GroupDBISAR): Promise<void> {
  await vi.waitUntil(() => core.groups.groups.has(privateGroupId), 5000);
  const { status, message } = await core.groups.joinGroup(privateGroupId);
  if (!status) throw new Error(message);
}

export async function say({ core }: Person, { privateGroupId }: GroupDBISAR, content: string) {
  const { chat } = core.groups;
  const message = { privateGroupId, type: 'text', content } as const;
  return chat.sendPrivateGroupMessage(message, await chat.getSendPrivateGroupMessageEvent(message));
}

/** What somebody reads in a group, without the notices. */
export async function textsOf({ core }: Person, { privateGroupId: groupId }: GroupDBISAR) {
  const messageTypes = ['text'] as const;
  const messages = await core.messages.loadMessagesFromDB({ groupId, messageTypes, since: 0 });
  return messages.map(({ decryptContent }) => decryptContent);
}
