import { expect, vi } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import { keysOf, meet, nobody } from '../../../../../tests/clients/groups.ts';
import type { Person } from '../../../../../tests/clients/Person.ts';
import { falseGroup } from '../../../../../tests/support/falseGroup.ts';
import { Phone, type TestGroup } from '../../../../../tests/support/Phone.ts';
import { startExtension } from '../../../../mls/worker/openWelcome.ts';
import { encodeWelcome, welcomeMessage } from '../../../../mls/worker/WelcomeMessage.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { GroupDBISAR } from '../GroupDBISAR.ts';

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
  await groups.deleteInvitation(privateGroupId);
  expect(groups.groups.has(privateGroupId)).toBe(false);
});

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

/** Into a group of the stranger's own, with a later date than all others. */
async function inviteFalsely(
  stranger: Phone,
  invited: Person,
  ids: TestGroup,
  messenger: Person,
): Promise<void> {
  const { keyPackages } = invited.core.groups;
  const { encodedKeyPackage } = await keyPackages.createPermanentKeyPackage();
  const start = startExtension(currentUnixTimestampSeconds() + 60);
  const { welcome, tree } = await falseGroup(stranger, encodedKeyPackage, ids, [start]);
  const message = { welcome: encodeWelcome(await welcomeMessage(welcome, tree)), relays: [] };
  const event = Nip104.encodeWelcomeEvent(message, stranger);
  const receiver = invited.signer.publicKey;
  const { circle } = messenger.core;
  const wrap = await Nip17.encode(event, { receiver }, stranger.signer, circle.needs.nostr);
  await circle.connect.sendEvent(wrap, { toRelays: [circle.relay] });
}
