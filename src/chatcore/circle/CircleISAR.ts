import { type RecordWith, recordType } from '../common/database/recordType.ts';

/** A circle, as its account keeps it. */
export const CircleISAR = recordType(
  'CircleISAR',
  'circleId',
  {
    /** Of the owner; empty when it is not known. */
    pubkey: 'text',
    circleId: 'text',
    name: 'text',
    relayUrl: 'text',
    /** A `CircleType`. */
    typeValue: 'integer',
    invitationCode: 'text?',
    /** A `CircleCategory`. */
    category: 'integer',
  },
  { indexes: [['pubkey']] },
);
export type CircleISAR = RecordWith<typeof CircleISAR.fields>;
