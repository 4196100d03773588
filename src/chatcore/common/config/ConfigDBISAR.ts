import { type RecordWith, recordType } from '../database/recordType.ts';

/** What the operator has published for all clients, as it came. */
export const ConfigDBISAR = recordType('ConfigDBISAR', 'd', {
  d: 'text',
  eventId: 'text',
  time: 'integer',
  configJson: 'text',
  proxyJson: 'text',
});
export type ConfigDBISAR = RecordWith<typeof ConfigDBISAR.fields>;
