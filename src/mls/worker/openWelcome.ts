/** Invitations: a kind-444 event carries the MLS welcome message as hexadecimal text. */
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import {
  type CiphersuiteImpl,
  type ClientState,
  type Extension,
  emptyPskIndex,
  joinGroupWithExtensions,
  type Welcome,
} from 'ts-mls';
import type { Event } from '../../nostr/Event.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';
import { adminsOf } from './commitRule.ts';
import type { EngineParts } from './EngineParts.ts';
import { type KeyPackages, type OwnKeyPackage, readKeyPackage } from './KeyPackages.ts';
import { membersOf } from './members.ts';
import { decryptGroupInfo, decryptGroupSecrets, makeKeyPackageRef } from './mlsInternals.ts';
import { clientConfig } from './suite.ts';
import { untrusted } from './untrusted.ts';
import { decodeWelcome, treeOf, type WelcomeMessage } from './WelcomeMessage.ts';

const START_EXTENSION = 62191;

/** Tells the invited members when the epoch began. They can't read anything older. */
export function startExtension(startedAt: number): Extension {
  return { extensionType: START_EXTENSION, extensionData: utf8ToBytes(String(startedAt)) };
}

/** Returns the group as the invited user finds it. The key package is kept for other invitations. */
export async function openWelcome(
  event: Event,
  { keyPackages, suite }: EngineParts,
): Promise<{ state: ClientState; startedAt: number }> {
  const message = readWelcome(event);
  const own = await findOwn(message.welcome, keyPackages);
  const [state, extensions] = await untrusted(async () => {
    await refuseOtherTree(message.welcome, own, suite);
    return joinGroupWithExtensions(
      message.welcome,
      own.publicPackage,
      own.privatePackage,
      emptyPskIndex,
      suite,
      await treeOf(message),
      undefined,
      clientConfig,
    );
  });
  const members = membersOf(state);
  if (!adminsOf(state).includes(event.pubkey) || new Set(members).size < members.length) {
    throw new Unreadable('The invitation does not come from an admin of the group');
  }
  const start = extensions.find(({ extensionType }) => extensionType === START_EXTENSION);
  return { state, startedAt: Number(new TextDecoder().decode(start?.extensionData)) || 0 };
}

/**
 * Fails when there is a tree inside the message. The library would use it instead of the one behind the message, and it
 * could have any size.
 */
async function refuseOtherTree(
  welcome: Welcome,
  { publicPackage, privatePackage }: OwnKeyPackage,
  suite: CiphersuiteImpl,
): Promise<void> {
  const { hash, hpke, kdf } = suite;
  const reference = await makeKeyPackageRef(publicPackage, hash);
  const key = await hpke.importPrivateKey(privatePackage.initPrivateKey);
  const secrets = await decryptGroupSecrets(key, reference, welcome, hpke);
  const nothingElse = new Uint8Array(kdf.size);
  const info =
    secrets && (await decryptGroupInfo(welcome, secrets.joinerSecret, nothingElse, suite));
  if (!info || info.extensions.some(({ extensionType }) => extensionType === 'ratchet_tree')) {
    throw new Unreadable('The invitation has its tree in the wrong place');
  }
}

/** The position of the key package that the invitation was made with, or -1. */
export async function findInvited(
  event: Event,
  encodedKeyPackages: string[],
  keyPackages: KeyPackages,
): Promise<number> {
  const invited = referencesIn(readWelcome(event).welcome);
  const references = await Promise.all(
    encodedKeyPackages.map((encoded) => keyPackages.reference(readKeyPackage(encoded))),
  );
  return references.findIndex((reference) => invited.includes(reference));
}

async function findOwn(welcome: Welcome, keyPackages: KeyPackages): Promise<OwnKeyPackage> {
  for (const reference of referencesIn(welcome)) {
    const own = await keyPackages.find(reference);
    if (own) return own;
  }
  throw new Unreadable('The invitation is for no key package of this device');
}

function readWelcome({ content }: Event): WelcomeMessage {
  try {
    return decodeWelcome(hexToBytes(content));
  } catch {
    throw new Unreadable('The invitation is damaged');
  }
}

function referencesIn(welcome: Welcome): string[] {
  return welcome.secrets.map((secret) => bytesToHex(secret.newMember));
}
