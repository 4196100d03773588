import { newRecord, type RecordWith, recordType } from '../common/database/recordType.ts';
import { getPaymentRequestAmount } from './lightningInvoice.ts';
import type { NoteDBISAR } from './NoteDBISAR.ts';
import type { ZapRecordsDBISAR } from './ZapRecordsDBISAR.ts';

/** The kind of the event, where there is one of its own. */
const NotificationKind = {
  mention: 0,
  reply: 1,
  quoteRepost: 2,
  repost: 6,
  reaction: 7,
  zap: 9735,
} as const;

/** Somebody has done something that concerns the signed-in user. */
export const NotificationDBISAR = recordType('NotificationDBISAR', 'notificationId', {
  /** Of the event that it is about. */
  notificationId: 'text',
  /** A `NotificationKind`. */
  kind: 'integer',
  author: 'text',
  /** In seconds. */
  createAt: 'integer',
  content: 'text',
  /** In satoshis. */
  zapAmount: 'integer',
  /** The note that somebody has done something with. */
  associatedNoteId: 'text',
});
export type NotificationDBISAR = RecordWith<typeof NotificationDBISAR.fields>;

export function notificationDBFromNoteDB(note: NoteDBISAR): NotificationDBISAR {
  const { noteId, author, createAt, content } = note;
  const reasons: [number, string][] = [
    [NotificationKind.repost, note.repostId],
    [NotificationKind.quoteRepost, note.quoteRepostId],
    [NotificationKind.reaction, note.reactedId],
    [NotificationKind.reply, note.reply || note.root],
  ];
  const [kind, associatedNoteId] = reasons.find(([, id]) => id) ?? [NotificationKind.mention, ''];
  return newRecord(NotificationDBISAR, {
    notificationId: noteId,
    kind,
    author,
    createAt,
    content,
    associatedNoteId,
  });
}

export function notificationDBFromZapRecordsDB(
  zap: ZapRecordsDBISAR,
  receiptId: string,
): NotificationDBISAR {
  return {
    notificationId: receiptId,
    kind: NotificationKind.zap,
    author: zap.sender,
    createAt: zap.paidAt,
    content: zap.content,
    zapAmount: getPaymentRequestAmount(zap.bolt11),
    associatedNoteId: zap.eventId,
  };
}
