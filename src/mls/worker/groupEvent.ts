/**
 * The outer layer of a group's events: the MLS message under NIP-44, with the key that the epoch's exporter secret
 * shares with itself. https://github.com/nostr-protocol/nips/blob/master/EE.md
 */
import { equalBytes } from '@noble/ciphers/utils.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { type CiphersuiteImpl, type ClientState, mlsExporter, type PrivateMessage } from 'ts-mls';
import { GROUP_EVENT } from '../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../nostr/Event.ts';
import { generate64RandomHexChars, type Keychain } from '../../nostr/Keychain.ts';
import {
  decryptBytes,
  decryptStart,
  encryptBytes,
  getConversationKey,
} from '../../nostr/worker/Nip44v2.ts';
import { getPublicKey, shareSecret, sign } from '../../nostr/worker/secp256k1.ts';
import type { Epoch } from './epochs.ts';
import { decodePrivateMessage } from './mlsMessages.ts';

/** How each MLS message to a group begins: its version, then its kind. */
const PRIVATE_MESSAGE = Uint8Array.of(0, 1, 0, 2);

export function exporterSecretOf(
  { keySchedule }: ClientState,
  suite: CiphersuiteImpl,
): Promise<Uint8Array> {
  return mlsExporter(keySchedule.exporterSecret, 'nostr', new Uint8Array(), 32, suite);
}

export function conversationKeyOf(exporterSecret: Uint8Array): string {
  const secret = bytesToHex(exporterSecret);
  return bytesToHex(getConversationKey(shareSecret(secret, getPublicKey(secret))));
}

/** Each event is signed with a key of its own. */
export function newSigningKey(): Keychain {
  const secret = generate64RandomHexChars();
  return { private: secret, public: getPublicKey(secret) };
}

export function sealGroupEvent(
  { nostrGroupId, conversationKey }: { nostrGroupId: string; conversationKey: string },
  mlsMessage: Uint8Array,
  {
    expiration,
    signingKey = newSigningKey(),
    createdAt,
  }: { expiration?: string | undefined; signingKey?: Keychain; createdAt?: number } = {},
): Event {
  const tags = [['h', nostrGroupId]];
  if (expiration) tags.push(['expiration', expiration]);
  const content = encryptBytes(mlsMessage, hexToBytes(conversationKey));
  const event = Event.unsigned({ kind: GROUP_EVENT, tags, content, createdAt }, signingKey.public);
  return { ...event, sig: sign(event.id, signingKey.private) };
}

/** Returns nothing when the event belongs to an unknown epoch, or not to the group at all. */
export function openGroupEvent(
  content: string,
  epochs: readonly Epoch[],
): { epoch: Epoch; message: PrivateMessage } | undefined {
  for (const epoch of epochs.toReversed()) {
    const bytes = epoch.conversationKey && tryKey(content, epoch.conversationKey);
    if (bytes) return { epoch, message: decodePrivateMessage(bytes) };
  }
}

function tryKey(content: string, conversationKey: string): Uint8Array | undefined {
  const key = hexToBytes(conversationKey);
  try {
    // Anybody can send long rubbish to a group. So each key is tried on the beginning first: on all of it this would
    // take too long.
    const isMessage = equalBytes(decryptStart(content, key).subarray(0, 4), PRIVATE_MESSAGE);
    return isMessage ? decryptBytes(content, key) : undefined;
  } catch {
    return undefined;
  }
}
