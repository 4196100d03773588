import { type RecordWith, recordType } from '../../common/database/recordType.ts';

/** Somebody wants to join a relay group. */
export const JoinRequestDBISAR = recordType('JoinRequestDBISAR', 'requestId', {
  /** Of the event. */
  requestId: 'text',
  groupId: 'text',
  author: 'text',
  /** In seconds. */
  createdAt: 'integer',
  /** What they say about it. */
  content: 'text',
});
export type JoinRequestDBISAR = RecordWith<typeof JoinRequestDBISAR.fields>;
