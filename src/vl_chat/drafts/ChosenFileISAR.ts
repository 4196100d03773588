import { type RecordWith, recordType } from '../../chatcore/common/database/recordType.ts';

/** A photo or film that somebody has chosen for a conversation, until its message is stored. */
export const ChosenFileISAR = recordType('ChosenFileISAR', 'fileId', {
  /** Under which its copy lies on this device, locked with the key and the nonce. */
  fileId: 'text',
  encrypted: 'text',
  encryptedNonce: 'text',
  chatId: 'text',
  /** When its message was written, in seconds. */
  createdAt: 'integer',
  /** Those who could read the chat then. Between two people it is always the other one. */
  writtenFor: 'texts?',
  /** What the device calls it. */
  name: 'text',
  isFilm: 'truth',
  /** How often the app has gone on with it after a restart. */
  attempts: 'integer',
  /** Its message is stored, or people have read that there is none. Only the copy has to be deleted. */
  isSettled: 'truth',
});
export type ChosenFileISAR = RecordWith<typeof ChosenFileISAR.fields>;
