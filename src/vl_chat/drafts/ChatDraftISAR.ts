import { type RecordWith, recordType } from '../../chatcore/common/database/recordType.ts';

/** What is being typed in an open conversation: it outlives the app, encrypted in the circle's own database. */
export const ChatDraftISAR = recordType('ChatDraftISAR', 'chatId', {
  chatId: 'text',
  text: 'text',
});
export type ChatDraftISAR = RecordWith<typeof ChatDraftISAR.fields>;
