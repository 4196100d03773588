import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';

/** A group that a relay keeps, as far as its relay has described it. Times are in seconds. */
export const RelayGroupDBISAR = recordType('RelayGroupDBISAR', 'groupId', {
  groupId: 'text',
  /** The key of whoever has made the group here. */
  author: 'text',
  relay: 'text',
  /** The relay has signed the description with it. Empty where the relay names no key: then anybody may have written it. */
  relayPubkey: 'text',
  /** Only members read it. */
  private: 'truth',
  /** Only admins let people in. */
  closed: 'truth',
  /** Of the newest description, and of the lists of members and admins; 0 while there is none. */
  lastUpdatedTime: 'integer',
  lastMembersUpdatedTime: 'integer',
  lastAdminsUpdatedTime: 'integer',
  mute: 'truth',
  /** The user has deleted it here, and other apps still list it. */
  hasLeft: 'truth',
  /** The admins, each a list of a key, a role and the names of what it may do, in JSON. */
  adminsString: 'text',
  name: 'text',
  about: 'text',
  picture: 'text',
  pinned: 'texts',
  members: 'texts',
  level: 'integer',
  point: 'integer',
});
export type RelayGroupDBISAR = RecordWith<typeof RelayGroupDBISAR.fields>;

export function newRelayGroup(
  values: Partial<RelayGroupDBISAR> & Pick<RelayGroupDBISAR, 'groupId' | 'relay'>,
): RelayGroupDBISAR {
  return newRecord(RelayGroupDBISAR, values);
}
