import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** Somebody has been given a badge. */
export const BadgeAwardDBISAR = recordType('BadgeAwardDBISAR', 'awardId', {
  /** Of the event. */
  awardId: 'text',
  /** In seconds. */
  awardTime: 'integer',
  /** The `d` of the badge. */
  identifies: 'text',
  /** Who gave it. */
  creator: 'text',
  relay: 'text',
  badgeOwner: 'text',
  badgeId: 'text',
});
export type BadgeAwardDBISAR = RecordWith<typeof BadgeAwardDBISAR.fields>;
