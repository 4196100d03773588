/**
 * What is sent to those who are invited: the MLS welcome, and behind it the group's tree. Compressed it takes a fifth
 * less, and a larger group fits in an event.
 */
import { concatBytes } from '@noble/hashes/utils.js';
import { encodeMlsMessage, type RatchetTree, type Welcome } from 'ts-mls';
import { encode } from 'ts-mls/codec/tlsEncoder.js';
import { decodeRatchetTree, ratchetTreeEncoder } from 'ts-mls/ratchetTree.js';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { decodeStart } from './mlsMessages.ts';

/** As hexadecimal text in an event, in a seal, in a gift wrap, where no text may have more than 65,535 bytes. */
const LONGEST = 20_000;

export interface WelcomeMessage {
  readonly welcome: Welcome;
  readonly compressedTree: Uint8Array;
}

/** Fails when it would not fit in an event. */
export async function welcomeMessage(welcome: Welcome, tree: RatchetTree): Promise<WelcomeMessage> {
  const compressedTree = await pass(
    encode(ratchetTreeEncoder)(tree),
    new CompressionStream(FORMAT),
  );
  const message = { welcome, compressedTree };
  if (encodeWelcome(forOne(message, 0)).length > LONGEST) {
    throw new Error('The group is too large: its invitations would not fit in a message');
  }
  return message;
}

/** Without the secrets for others who were invited together. */
export function forOne({ welcome, compressedTree }: WelcomeMessage, position: number) {
  const secrets = welcome.secrets.slice(position, position + 1);
  return { welcome: { ...welcome, secrets }, compressedTree };
}

export function encodeWelcome({ welcome, compressedTree }: WelcomeMessage): Uint8Array {
  const message = encodeMlsMessage({ version: 'mls10', wireformat: 'mls_welcome', welcome });
  return concatBytes(message, compressedTree);
}

export function decodeWelcome(bytes: Uint8Array): WelcomeMessage {
  const [message, end] = decodeStart(bytes) ?? [];
  if (message?.wireformat !== 'mls_welcome') {
    throw new Unreadable('This is no invitation to a group');
  }
  return { welcome: message.welcome, compressedTree: bytes.subarray(end) };
}

export async function treeOf({ compressedTree }: WelcomeMessage): Promise<RatchetTree> {
  const bytes = await pass(compressedTree, new DecompressionStream(FORMAT));
  const [tree] = decodeRatchetTree(bytes, 0) ?? [];
  if (!tree) throw new Unreadable('The tree of the group is damaged');
  return tree;
}

const FORMAT = 'deflate-raw';

async function pass(bytes: Uint8Array, through: GenericTransformStream): Promise<Uint8Array> {
  const stream = new Blob([Uint8Array.from(bytes)]).stream().pipeThrough(through);
  return new Uint8Array(await new Response(stream).arrayBuffer());
}
