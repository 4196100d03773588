/** Who is in a group: each member has one leaf of its tree. */
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import type { ClientState, Credential, LeafNode } from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';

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

/** In the order of the tree. */
export function leavesOf({ ratchetTree }: WithTree): Leaf[] {
  return ratchetTree.flatMap((node, position) => {
    if (node?.nodeType !== 'leaf') return [];
    const { leaf } = node;
    return [{ index: position / 2, member: ownerOf(leaf), signatureKey: leaf.signaturePublicKey }];
  });
}

export function membersOf(state: WithTree): string[] {
  return leavesOf(state).map((leaf) => leaf.member);
}

export function memberAt({ ratchetTree }: WithTree, leafIndex: number): string {
  const node = ratchetTree[leafIndex * 2];
  if (node?.nodeType !== 'leaf') throw new Unreadable('Nobody in the group has sent this');
  return ownerOf(node.leaf);
}
