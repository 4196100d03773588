import { recordType } from '../database/recordType.ts';

/** Up to when everything from one source has been handled. */
export const MarkDBISAR = recordType('MarkDBISAR', 'source', {
  source: 'text',
  /** In seconds. */
  until: 'integer',
});
