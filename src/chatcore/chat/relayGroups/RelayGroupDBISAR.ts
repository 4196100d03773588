import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';

/** A group that a relay keeps, as far as its relay has described it. Times are in seconds. */
export const RelayGroupDBISAR = recordType('RelayGroupDBISAR', 'groupId', {
  groupId: 'text',
  /** Whoever has made it here. */
  author: 'text',
  relay: 'text',
  /** The relay has signed the description with it. Empty where the relay names no key: then anybody may have written it. */
  relayPubkey: 'text',
  /** Only members read it. */
  private: 'truth',
  /** Only admins let people in. */
  closed: 'truth',
  lastUpdatedTime: 'integer',
  name: 'text',
  about: 'text',
  picture: 'text',
});
export type RelayGroupDBISAR = RecordWith<typeof RelayGroupDBISAR.fields>;

export function newRelayGroup(
  values: Partial<RelayGroupDBISAR> & Pick<RelayGroupDBISAR, 'groupId' | 'relay'>,
): RelayGroupDBISAR {
  return newRecord(RelayGroupDBISAR, values);
}
