/** How the states of the library are stored. */
import { type ClientState, decodeGroupState } from 'ts-mls';
import { decodeSecretTree, encode, type SecretTree, secretTreeEncoder } from './mlsInternals.ts';
import { clientConfig } from './suite.ts';

/**
 * Removes the library's copies of earlier epochs. Each epoch is stored by itself; the copies would only grow, and fail
 * without their keys.
 */
export function withoutHistory(state: ClientState): ClientState {
  return { ...state, historicalReceiverData: new Map() };
}

export function decodeState(bytes: Uint8Array): ClientState {
  const decoded = decodeGroupState(bytes, 0);
  if (!decoded) throw new Error('The saved state of the group is damaged');
  return { ...decoded[0], clientConfig };
}

/**
 * Encodes the members' chains of message keys, which are all that changes within an epoch. Only every second node of
 * the tree is a member's.
 */
export function encodeKeys(tree: SecretTree): Uint8Array {
  return encode(secretTreeEncoder)(tree.filter((_, position) => position % 2 === 0));
}

export function decodeKeys(bytes: Uint8Array): SecretTree {
  const decoded = decodeSecretTree(bytes, 0);
  if (!decoded) throw new Error('The saved keys of the group are damaged');
  const tree: SecretTree = [];
  for (const [member, keys] of decoded[0].entries()) tree[member * 2] = keys;
  return tree;
}
