import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { KeyPackageEvent } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { newRecord, type RecordWith, recordType } from '../../../common/database/recordType.ts';

export const KeyPackageType = { oneTime: 'one_time', permanent: 'permanent' } as const;
export type KeyPackageType = (typeof KeyPackageType)[keyof typeof KeyPackageType];

/** What somebody can be invited into a group with. Times are in seconds. */
export const KeyPackageDBISAR = recordType(
  'KeyPackageDBISAR',
  'keyPackageId',
  {
    /** The package's fingerprint: the event's id changes whenever its owner publishes the package anew. */
    keyPackageId: 'text',
    ownerPubkey: 'text',
    /** A `KeyPackageType`. */
    type: 'text',
    status: 'text',
    /** The app that made it. */
    client: 'text',
    encodedKeyPackage: 'text',
    /** Empty when the package came in a link. */
    eventId: 'text',
    /** The signed event, in JSON, with which groups are told of the package. Empty where it is not known. */
    event: 'text',
    createTime: 'integer',
    mlsProtocolVersion: 'text',
    ciphersuite: 'text',
    extensions: 'texts',
    relays: 'texts',
    usedTime: 'integer?',
    usedByPubkey: 'text?',
    lastUpdatedTime: 'integer',
    notes: 'text?',
    /** The user's own, which others can find. */
    isPublished: 'truth',
    /** The key package was new when a link brought it, and no chat of two with its owner has begun since. */
    isForNextChat: 'truth',
    /**
     * Only a group has brought it so far. Its owner may have several phones, and have chats with the user on another one, so
     * it is no sign of a new phone.
     */
    isFromGroup: 'truth',
  },
  { indexes: [['ownerPubkey', 'createTime']] },
);
export type KeyPackageDBISAR = RecordWith<typeof KeyPackageDBISAR.fields>;

export function fromKeyPackageEvent(
  { pubkey, ...event }: KeyPackageEvent,
  values: Partial<KeyPackageDBISAR> = {},
): KeyPackageDBISAR {
  return newRecord(KeyPackageDBISAR, {
    ...event,
    keyPackageId: bytesToHex(sha256(utf8ToBytes(event.encodedKeyPackage))),
    ownerPubkey: pubkey,
    type: KeyPackageType.permanent,
    status: 'available',
    lastUpdatedTime: currentUnixTimestampSeconds(),
    ...values,
  });
}

export function toKeyPackageEvent(record: KeyPackageDBISAR): KeyPackageEvent {
  return {
    pubkey: record.ownerPubkey,
    createTime: record.createTime,
    mlsProtocolVersion: record.mlsProtocolVersion,
    ciphersuite: record.ciphersuite,
    extensions: [...record.extensions],
    relays: [...record.relays],
    client: record.client,
    encodedKeyPackage: record.encodedKeyPackage,
    eventId: record.eventId,
  };
}
