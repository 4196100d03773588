import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** Up to when events of a relay have been taken. Times are in seconds. */
export const RelayDBISAR = recordType('RelayDBISAR', 'url', {
  url: 'text',
  /** The oldest and the newest request for a secret chat. */
  friendRequestSince: 'integer',
  friendRequestUntil: 'integer',
});
export type RelayDBISAR = RecordWith<typeof RelayDBISAR.fields>;
