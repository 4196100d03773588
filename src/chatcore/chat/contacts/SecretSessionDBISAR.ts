import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';

export const SecretSessionStatus = {
  none: 0,
  /** The other one has asked for the session, and has no answer. */
  requested: 1,
  active: 2,
  rejected: 3,
  closed: 4,
  /** The user has a new key for it, and the other one's is not known yet. */
  updating: 5,
  /** There was no answer in time. It is never stored. */
  expired: 6,
} as const;
export type SecretSessionStatus = (typeof SecretSessionStatus)[keyof typeof SecretSessionStatus];

/** A chat of two people with keys of its own, so that no relay learns who writes. Times are in seconds. */
export const SecretSessionDBISAR = recordType('SecretSessionDBISAR', 'sessionId', {
  /** Of the request that began it. */
  sessionId: 'text',
  myPubkey: 'text',
  /** The keys that the two use for this session only. */
  myAliasPubkey: 'text',
  myAliasPrivkey: 'text',
  toPubkey: 'text',
  toAliasPubkey: 'text',
  /** The key that both have and write with. */
  shareSecretKey: 'text',
  sharePubkey: 'text',
  interval: 'integer',
  /** Until when a request can be answered; 0 when it always can. */
  expiration: 'integer',
  relay: 'text',
  otherFields: 'text',
  lastUpdateTime: 'integer',
  /** A `SecretSessionStatus`. */
  status: 'integer',
});
export type SecretSessionDBISAR = RecordWith<typeof SecretSessionDBISAR.fields>;

/** A secret chat of which nothing else is known than `values`. */
export function newSecretSession(
  values: Partial<SecretSessionDBISAR> & Pick<SecretSessionDBISAR, 'sessionId'>,
): SecretSessionDBISAR {
  return newRecord(SecretSessionDBISAR, values);
}
