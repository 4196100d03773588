import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** What the user has chosen for one circle. */
export const CircleConfigISAR = recordType('CircleConfigISAR', 'circleId', {
  circleId: 'text',
  /** Where uploads go to; empty when nothing has been chosen. */
  selectedFileServerUrl: 'text',
  /** Whether that is a provider of storage, where the user has a place, and strangers may have theirs. */
  isStorageChosen: 'truth?',
  /** Whether others are woken up by the user's messages. */
  allowSendNotification: 'truth?',
  /** Whether the user is woken up by those of others. */
  allowReceiveNotification: 'truth?',
  /** Whether people here know the user by name only until the picture is uploaded. */
  awaitsPicture: 'truth?',
  /** Whether the chat with everybody nearby is muted. */
  isGlobalMuted: 'truth?',
  /** Whether the user keeps the chats, and knows that the circle itself is lost. */
  isKeptAfterLoss: 'truth?',
});
export type CircleConfigISAR = RecordWith<typeof CircleConfigISAR.fields>;
