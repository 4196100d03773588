/**
 * What members of encrypted groups send each other. The group engine makes and reads the contents.
 * https://github.com/nostr-protocol/nips/blob/master/EE.md
 */

import { bytesToHex } from '@noble/hashes/utils.js';
import { asList, parseJson } from '../../checked.ts';
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import * as signedKinds from '../../signedKinds.ts';
import { Unreadable } from '../../Unreadable.ts';
import { expectKind, lastList, lastText, lastValue } from '../reading.ts';

/** What others need to invite somebody. */
export interface KeyPackageEvent {
  pubkey: string;
  createTime: number;
  mlsProtocolVersion: string;
  ciphersuite: string;
  extensions: string[];
  relays: string[];
  client: string;
  encodedKeyPackage: string;
  eventId: string;
}

export const KeyPackageEvent = {
  toJson(event: KeyPackageEvent) {
    return {
      pubkey: event.pubkey,
      createTime: event.createTime,
      mls_protocol_version: event.mlsProtocolVersion,
      ciphersuite: event.ciphersuite,
      extensions: event.extensions,
      relays: event.relays,
      client: event.client,
      encoded_key_package: event.encodedKeyPackage,
      eventId: event.eventId,
    };
  },
};

export interface WelcomeEvent {
  /** Who invites. */
  pubkey: string;
  createTime: number;
}

export interface GroupEvent {
  pubkey: string;
  createTime: number;
  groupId: string;
  /** Encrypted for the group. */
  content: string;
}

export const KEY_PACKAGE = signedKinds.KEY_PACKAGE;
/** Relays keep the newest one of each user. */
export const REPLACEABLE_KEY_PACKAGE = signedKinds.REPLACEABLE_KEY_PACKAGE;
export const WELCOME = 444;
export const GROUP_EVENT = 445;
/**
 * Key packages of several members, which one of them passes on in a group. Sent to one person, it asks whether they have a
 * new phone: see `NewPhones`.
 */
export const MEMBERS_KEY_PACKAGES = 1443;
/** Its sender says that they leave the circle. It goes only inside a group. */
export const GOODBYE = signedKinds.GOODBYE;

export const Nip104 = {
  /** The tags come from the engine, together with the key package. */
  encodeKeyPackageEvent(
    {
      encodedKeyPackage,
      tags,
      kind = KEY_PACKAGE,
      createdAt,
    }: { encodedKeyPackage: string; tags: string[][]; kind?: number; createdAt?: number },
    signer: Signer,
  ): Promise<Event> {
    return Event.from({ kind, tags, content: encodedKeyPackage, createdAt }, signer);
  },

  decodeKeyPackageEvent(event: Event): KeyPackageEvent {
    expectKind(event, 'nip104', KEY_PACKAGE, REPLACEABLE_KEY_PACKAGE);
    const { tags } = event;
    return {
      pubkey: event.pubkey,
      createTime: event.createdAt,
      mlsProtocolVersion: lastText(tags, 'mls_protocol_version'),
      ciphersuite: lastText(tags, 'mls_ciphersuite'),
      extensions: lastList(tags, 'mls_extensions') ?? [],
      relays: lastList(tags, 'relays') ?? [],
      client: lastText(tags, 'client'),
      encodedKeyPackage: event.content,
      eventId: event.id,
    };
  },

  /** Each key package is signed by its owner, so nobody has to sign them all together. */
  encodeMembersKeyPackages(keyPackages: Event[], { publicKey }: Pick<Signer, 'publicKey'>): Event {
    const content = JSON.stringify(keyPackages.map(Event.toJson));
    return Event.unsigned({ kind: MEMBERS_KEY_PACKAGES, content }, publicKey);
  },

  /** The caller has to check the signatures. */
  decodeMembersKeyPackages(event: Event): Event[] {
    expectKind(event, 'nip104', MEMBERS_KEY_PACKAGES);
    return asList(parseJson(event.content)).map(Event.fromJson);
  },

  /** A welcome is not signed. It is only sent inside a gift wrap. */
  encodeWelcomeEvent(
    { welcome, relays }: { welcome: Uint8Array; relays: string[] },
    { publicKey }: Pick<Signer, 'publicKey'>,
  ): Event {
    const draft = { kind: WELCOME, tags: [['relays', ...relays]], content: bytesToHex(welcome) };
    return Event.unsigned(draft, publicKey);
  },

  decodeWelcomeEvent(event: Event): WelcomeEvent {
    expectKind(event, 'nip104', WELCOME);
    if (!lastList(event.tags, 'relays')) throw new Unreadable('The welcome names no "relays"');
    if (event.content.length % 2 || /[^0-9a-f]/i.test(event.content)) {
      throw new Unreadable('The welcome is not hexadecimal');
    }
    return { pubkey: event.pubkey, createTime: event.createdAt };
  },

  decodeGroupEvent(event: Event): GroupEvent {
    expectKind(event, 'nip104', GROUP_EVENT);
    const groupId = lastValue(event.tags, 'h');
    if (groupId === undefined) throw new Unreadable('The event has no "groupId"');
    return {
      pubkey: event.pubkey,
      createTime: event.createdAt,
      groupId,
      content: event.content,
    };
  },
};
