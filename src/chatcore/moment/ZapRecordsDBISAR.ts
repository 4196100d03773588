import type { ZapReceipt } from '../../nostr/codecs/notes/Nip57.ts';
import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** Money that somebody has received over Lightning. */
export const ZapRecordsDBISAR = recordType(
  'ZapRecordsDBISAR',
  'bolt11',
  {
    /** The paid invoice. */
    bolt11: 'text',
    /** In seconds. */
    paidAt: 'integer',
    /** The service that has received the money. */
    zapper: 'text',
    preimage: 'text',
    /** The request, as its sender signed it. */
    description: 'text',
    recipient: 'text',
    /** Empty when nobody has signed a request. */
    sender: 'text',
    /** What it was paid for. */
    eventId: 'text',
    content: 'text',
    /** The message that it was paid for knows of it. */
    findEvent: 'truth',
  },
  { indexes: [['findEvent', 'eventId']] },
);
export type ZapRecordsDBISAR = RecordWith<typeof ZapRecordsDBISAR.fields>;

export function zapReceiptToZapRecordsDB(receipt: ZapReceipt): ZapRecordsDBISAR {
  const { sender = '', eventId = '', content = '' } = receipt;
  return { ...receipt, sender, eventId, content, findEvent: false };
}
