import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** A badge that people can be given. */
export const BadgeDBISAR = recordType('BadgeDBISAR', 'badgeID', {
  /** Of the event that describes it. */
  badgeID: 'text',
  /** What its creator calls it, also in later descriptions. */
  d: 'text',
  name: 'text',
  description: 'text',
  image: 'text',
  thumb: 'text',
  creator: 'text',
  /** In seconds. */
  createTime: 'integer',
});
export type BadgeDBISAR = RecordWith<typeof BadgeDBISAR.fields>;
