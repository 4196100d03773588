import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** What the service behind a Lightning address says of itself. */
export const ZapsDBISAR = recordType('ZapsDBISAR', 'lnAddr', {
  lnAddr: 'text',
  /** Where the service answers. */
  lnURL: 'text',
  /** The service tells relays of payments. */
  allowsNostr: 'truth',
  /** Where it makes invoices. */
  callback: 'text',
  /** In thousandths of a satoshi. */
  minSendable: 'integer',
  maxSendable: 'integer',
  /** Signs its receipts. */
  nostrPubkey: 'text',
});
export type ZapsDBISAR = RecordWith<typeof ZapsDBISAR.fields>;
