import type { GroupModeration } from '../../../nostr/codecs/chats/GroupModeration.ts';
import { type RecordWith, recordType } from '../../common/database/recordType.ts';

/** What an admin has done to a relay group. */
export const ModerationDBISAR = recordType('ModerationDBISAR', 'moderationId', {
  /** Of the event. */
  moderationId: 'text',
  groupId: 'text',
  author: 'text',
  /** In seconds. */
  createdAt: 'integer',
  /** The reason. */
  content: 'text',
  /** The first characters of the ids of recent events. */
  previous: 'texts',
  /** The kind of the event. */
  actionKind: 'integer',
  /** Whom it is about. */
  users: 'texts',
  permissions: 'texts',
  /** What has been deleted. */
  eventId: 'text',
  private: 'truth',
  closed: 'truth',
  name: 'text',
  about: 'text',
  picture: 'text',
});
export type ModerationDBISAR = RecordWith<typeof ModerationDBISAR.fields>;

export function toModerationDB(moderation: GroupModeration): ModerationDBISAR {
  const { actionKind, pubkey, ...others } = moderation;
  return { ...others, author: pubkey, actionKind: actionKind.kind };
}
