import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** The circle whose database this is. Members and storage are known of hosted circles only. */
export const CircleDBISAR = recordType('CircleDBISAR', 'circleId', {
  circleId: 'text',
  name: 'text',
  description: 'text',
  image: 'text',
  relayList: 'texts',
  fileserverList: 'texts',
  iceserverList: 'texts',
  pushserverList: 'texts',
  tenantId: 'text?',
  tenantAdminPubkey: 'text?',
  maxMembers: 'integer?',
  currentMembers: 'integer?',
  tenantName: 'text?',
  memberPubkeys: 'texts',
  /** An `S3Config`. */
  s3ConfigJson: 'text?',
});
export type CircleDBISAR = RecordWith<typeof CircleDBISAR.fields>;
