import { type RecordWith, recordType } from '../../../chatcore/common/database/recordType.ts';

/** One thing that an account keeps. Only the column for its kind of value is filled. */
export const AccountDataISAR = recordType('AccountDataISAR', 'keyName', {
  keyName: 'text',
  stringValue: 'text?',
  intValue: 'integer?',
  doubleValue: 'real?',
  boolValue: 'truth?',
  /** In milliseconds. */
  updatedAt: 'integer',
});
export type AccountDataISAR = RecordWith<typeof AccountDataISAR.fields>;
