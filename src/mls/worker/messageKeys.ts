import type { CiphersuiteImpl, ClientState, GenerationSecret, PrivateMessage } from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { chainDerivation } from './chainDerivation.ts';
import { decryptSenderData } from './mlsInternals.ts';

/** How many messages of one member may be missing in one epoch, and how many of their keys are kept. */
const MOST_SKIPPED = 10_000;

interface FoundKey {
  /** The sender's place in the group. */
  leaf: number;
  /** The group's state, with the sender's chain of keys moved to this message. */
  state: ClientState;
  /** The message was read before. */
  isUsed: boolean;
}

/**
 * Finds the key of a message. Relays lose messages and change their order, so the keys of skipped messages are kept.
 */
export async function findKey(
  state: ClientState,
  message: PrivateMessage,
  suite: CiphersuiteImpl,
): Promise<FoundKey> {
  const senderData = await decryptSenderData(message, state.keySchedule.senderDataSecret, suite);
  if (!senderData) throw new Unreadable('The message names no sender');
  const { leafIndex: leaf, generation } = senderData;
  const position = leaf * 2;
  const node = state.secretTree[position];
  if (!node) throw new Unreadable('The message comes from nobody in the group');
  const kind = message.contentType === 'application' ? 'application' : 'handshake';
  const chain = node[kind];
  if (generation < chain.generation) {
    return { leaf, state, isUsed: !chain.unusedGenerations[generation] };
  }
  const moved = moveTo(generation, chain);
  const secretTree = state.secretTree.with(position, { ...node, [kind]: moved });
  return { leaf, state: { ...state, secretTree }, isUsed: false };
}

/**
 * Moves a chain of keys to a message. The library can do it, too, but takes seconds for thousands of messages: it
 * copies all kept keys for each one.
 */
function moveTo(generation: number, chain: GenerationSecret): GenerationSecret {
  if (generation === chain.generation) return chain;
  if (generation - chain.generation > MOST_SKIPPED) {
    throw new Unreadable('Too many messages are missing before this one');
  }
  const unusedGenerations = { ...chain.unusedGenerations };
  const secretAfter = chainDerivation();
  let { secret } = chain;
  for (let passed = chain.generation; passed < generation; passed++) {
    unusedGenerations[passed] = secret;
    secret = secretAfter(secret, passed);
  }
  const kept = Object.keys(unusedGenerations).map(Number); // in ascending order
  for (const old of kept.slice(0, -MOST_SKIPPED)) delete unusedGenerations[old];
  return { secret, generation, unusedGenerations };
}
