/**
 * What is sent to those who are invited: the MLS welcome, and behind it the group's tree. Compressed it takes a fifth
 * less, and a larger group fits in an event.
 */
import { concatBytes } from '@noble/hashes/utils.js';
import { encodeMlsMessage, type RatchetTree, type Welcome } from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { Failure } from '../../platform/Failure.ts';
import { decodeRatchetTree, encode, ratchetTreeEncoder } from './mlsInternals.ts';
import { decodeStart } from './mlsMessages.ts';

/**
 * In bytes. The message is sent as hexadecimal text in an event, in a seal, in a gift wrap. Each of them is padded, and
 * relays take no event of more than 65,536 bytes: from 14,150 on the gift wrap has more.
 */
const LONGEST = 14_000;
/**
 * The size of the tree of the largest group that can invite, in bytes. A forged tree may be a thousand times larger
 * than it is while compressed.
 */
const LONGEST_TREE = 65_536;
/** In the tree of a group. So many people fit into no invitation. */
export const MOST_PLACES = 255;

export interface WelcomeMessage {
  readonly welcome: Welcome;
  readonly compressedTree: Uint8Array;
}

/** Fails when it would not fit in an event. The message of the failure says how many people fit. */
export async function welcomeMessage(welcome: Welcome, tree: RatchetTree): Promise<WelcomeMessage> {
  const compressedTree = await pack(encode(ratchetTreeEncoder)(tree));
  const message = { welcome, compressedTree };
  const excess = encodeWelcome(forOne(message, 0)).length - LONGEST;
  if (excess > 0) {
    const people = tree.filter((node) => node?.nodeType === 'leaf').length;
    const tooMany = Math.ceil((excess * people) / compressedTree.length);
    // One less, since not all keys can be compressed equally well.
    throw new Failure('LargeGroupError', String(people - tooMany - 1));
  }
  return message;
}

/** Returns the message for one of those who were invited together, without the secrets for the others. */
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

/**
 * Unpacks the tree. One with more places than a group can have is refused: the library takes minutes for millions of
 * empty places.
 */
export async function treeOf({ compressedTree }: WelcomeMessage): Promise<RatchetTree> {
  const [tree] = decodeRatchetTree(await unpack(compressedTree), 0) ?? [];
  if (!tree) throw new Unreadable('The tree of the group is damaged');
  if (tree.length > MOST_PLACES) throw new Unreadable('The tree is larger than that of any group');
  return tree;
}

const FORMAT = 'deflate-raw';
const PIECE = 256;

async function pack(bytes: Uint8Array): Promise<Uint8Array> {
  const packed = inPieces(bytes).pipeThrough(new CompressionStream(FORMAT));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

async function unpack(bytes: Uint8Array): Promise<Uint8Array> {
  const reader = inPieces(bytes).pipeThrough(new DecompressionStream(FORMAT)).getReader();
  const parts: Uint8Array[] = [];
  let length = 0;
  for (let next = await reader.read(); next.value; next = await reader.read()) {
    parts.push(next.value);
    length += next.value.length;
    if (length <= LONGEST_TREE) continue;
    await reader.cancel();
    throw new Unreadable('The invitation unpacks to more than any group needs');
  }
  return concatBytes(...parts);
}

/** The pieces are small, since browsers unpack each one to its end, even if the reader has stopped. */
function inPieces(bytes: Uint8Array): ReadableStream<Uint8Array<ArrayBuffer>> {
  let position = 0;
  return new ReadableStream({
    pull(controller) {
      if (position < bytes.length) controller.enqueue(bytes.slice(position, position + PIECE));
      else controller.close();
      position += PIECE;
    },
  });
}
