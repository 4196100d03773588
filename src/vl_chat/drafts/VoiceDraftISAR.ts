import { type RecordWith, recordType } from '../../chatcore/common/database/recordType.ts';

/** What somebody has said in an open conversation, and neither sent nor discarded yet. */
export const VoiceDraftISAR = recordType('VoiceDraftISAR', 'chatId', {
  chatId: 'text',
  file: 'bytes',
  mimeType: 'text',
  seconds: 'real',
});
export type VoiceDraftISAR = RecordWith<typeof VoiceDraftISAR.fields>;
