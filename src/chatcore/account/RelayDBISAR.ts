import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** How far events of a relay have been taken. */
export const RelayDBISAR = recordType('RelayDBISAR', 'url', {
  url: 'text',
  /** The time of the newest request for a secret chat, in seconds. */
  friendRequestUntil: 'integer',
});
export type RelayDBISAR = RecordWith<typeof RelayDBISAR.fields>;
