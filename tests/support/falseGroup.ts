import { hexToBytes } from '@noble/hashes/utils.js';
import { createCommit, createGroup, type Extension, type RatchetTree, type Welcome } from 'ts-mls';
import { EngineTable } from '../../src/mls/worker/EngineTable.ts';
import { encodeGroupData } from '../../src/mls/worker/groupData.ts';
import { KeyPackages, readKeyPackage } from '../../src/mls/worker/KeyPackages.ts';
import { clientConfig, loadSuite } from '../../src/mls/worker/suite.ts';
import type { Phone, TestGroup } from './Phone.ts';

/** A group with one guest that says of itself what its maker wants, as other programs could make it. */
export async function falseGroup(
  maker: Phone,
  keyPackage: string,
  { id, nostrId }: TestGroup,
  groupInfoExtensions: Extension[],
): Promise<{ welcome: Welcome; tree: RatchetTree }> {
  const cipherSuite = await loadSuite();
  const own = await new KeyPackages(new EngineTable(maker.database), cipherSuite).generate(
    maker.publicKey,
    { notBefore: 0n, notAfter: 10_000_000_000n },
  );
  const data = encodeGroupData({
    nostr_group_id: nostrId,
    name: 'trip',
    description: '',
    admin_pubkeys: [maker.publicKey],
    relays: [],
  });
  const state = await createGroup(
    id,
    own.publicPackage,
    own.privatePackage,
    data,
    cipherSuite,
    clientConfig,
  );
  const guest = { proposalType: 'add', add: { keyPackage: readKeyPackage(keyPackage) } } as const;
  const { newState, welcome } = await createCommit(
    { state, cipherSuite },
    { extraProposals: [guest], groupInfoExtensions },
  );
  if (!welcome) throw new Error('There is no welcome');
  return { welcome, tree: newState.ratchetTree };
}

export const anyGroup: TestGroup = { id: hexToBytes('1d'.repeat(32)), nostrId: 'ad'.repeat(32) };
