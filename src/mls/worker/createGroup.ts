import { bytesToHex } from '@noble/hashes/utils.js';
import { createCommit, type KeyPackage, createGroup as startGroup } from 'ts-mls';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { EngineParts } from './EngineParts.ts';
import { firstEpoch, firstNotes } from './firstNotes.ts';
import { Group } from './Group.ts';
import { encodeGroupData, type GroupData } from './groupData.ts';
import { ownerOf } from './members.ts';
import { startExtension } from './openWelcome.ts';
import { clientConfig } from './suite.ts';
import { welcomeMessage } from './WelcomeMessage.ts';

const ALWAYS_VALID = { notBefore: 0n, notAfter: 253_402_300_799n };

interface NewGroup {
  creator: string;
  data: Omit<GroupData, 'nostr_group_id'>;
  invited: KeyPackage[];
  mustSign: string[];
}

/** A group with its welcomes, not saved yet. */
export async function createGroup(
  { creator, data, invited, mustSign }: NewGroup,
  parts: EngineParts,
): Promise<Group> {
  const { suite, keyPackages, table } = parts;
  const { publicPackage, privatePackage } = await keyPackages.generate(creator, ALWAYS_VALID);
  const nostr_group_id = bytesToHex(suite.rng.randomBytes(32));
  const alone = await startGroup(
    suite.rng.randomBytes(32),
    publicPackage,
    privatePackage,
    encodeGroupData({ ...data, nostr_group_id }),
    suite,
    clientConfig,
  );
  const startedAt = currentUnixTimestampSeconds();
  if (!invited.length) {
    const first = await firstEpoch(alone, startedAt, suite);
    return Group.begin(table, firstNotes(first, alone, { mustSign }), alone);
  }

  // Nobody else is in the group yet, so this commit is never published.
  const { newState, welcome } = await createCommit(
    { state: alone, cipherSuite: suite },
    {
      extraProposals: invited.map((keyPackage) => ({ proposalType: 'add', add: { keyPackage } })),
      groupInfoExtensions: [startExtension(startedAt)],
    },
  );
  if (!welcome) throw new Error('There is no welcome for the new members');
  const first = await firstEpoch(newState, startedAt, suite);
  const invitations = invited.map(({ leafNode }, position) => ({
    member: ownerOf(leafNode),
    epoch: first.id,
    position,
  }));
  const notes = firstNotes(first, newState, { mustSign, invitations });
  const group = Group.begin(table, notes, newState);
  group.putWelcome(first.id, await welcomeMessage(welcome, newState.ratchetTree));
  return group;
}
