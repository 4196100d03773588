/** Who is in a group: each member has one leaf of its tree. */
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import type { ClientState, Credential, LeafNode } from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';
import type { MemberChanges } from '../MlsEngine.ts';

export interface Leaf {
  index: number;
  member: string;
  signatureKey: Uint8Array;
}

type WithTree = Pick<ClientState, 'ratchetTree'>;

export function identity(publicKey: string): Credential {
  return { credentialType: 'basic', identity: hexToBytes(publicKey) };
}

export function ownerOf({ credential }: Pick<LeafNode, 'credential'>): string {
  if (credential.credentialType !== 'basic') {
    throw new Unreadable('A member has an unknown kind of credential');
  }
  return bytesToHex(credential.identity);
}

/** The leaves in the order of the tree. */
export function leavesOf({ ratchetTree }: WithTree): Leaf[] {
  return ratchetTree.flatMap((node, position) =>
    node?.nodeType === 'leaf' ? [describeLeaf(position / 2, node.leaf)] : [],
  );
}

function describeLeaf(index: number, leaf: LeafNode): Leaf {
  return { index, member: ownerOf(leaf), signatureKey: leaf.signaturePublicKey };
}

export function membersOf(state: WithTree): string[] {
  return leavesOf(state).map((leaf) => leaf.member);
}

export function leafAt({ ratchetTree }: WithTree, index: number): Leaf {
  const node = ratchetTree[index * 2];
  if (node?.nodeType !== 'leaf') throw new Unreadable('Nobody in the group has sent this');
  return describeLeaf(index, node.leaf);
}

export function memberAt(state: WithTree, leafIndex: number): string {
  return leafAt(state, leafIndex).member;
}

export function memberChanges(before: string[], after: string[]): MemberChanges {
  return {
    added_members: after.filter((member) => !before.includes(member)),
    removed_members: before.filter((member) => !after.includes(member)),
  };
}

/** Tells people of the same name apart: an admin can bring in anybody under any name. */
export function idOf({ member, signatureKey }: Leaf): string {
  return member + bytesToHex(signatureKey);
}

/**
 * The members who are new in a group. A known member with a new key counts as new: only the commit's author says that
 * the key is theirs.
 */
export function newcomers(before: WithTree, after: WithTree): string[] {
  const known = new Set(leavesOf(before).map(idOf));
  return leavesOf(after).flatMap((leaf) => (known.has(idOf(leaf)) ? [] : [leaf.member]));
}
